import type { Component } from 'solid-js';

export interface GalleryPage {
  /** The file's name, which is also its address. */
  readonly name: string;
  readonly title: string;
  readonly load: () => Promise<Component>;
}

const files = import.meta.glob<{ default: Component }>([
  '../*.tsx',
  '!../*.test.tsx',
  '../../../../src/renderer/src/features/**/*.gallery.tsx',
]);

/** Every file whose default export draws a page: a new one stands in the gallery by being there. */
export const galleryPages: readonly GalleryPage[] = Object.entries(files).map(([path, load]) => {
  const name = path.slice(path.lastIndexOf('/') + 1).replace(/(?:\.gallery)?\.tsx$/, '');
  return {
    name,
    title: name.charAt(0).toUpperCase() + name.slice(1).replaceAll('-', ' '),
    load: async () => (await load()).default,
  };
});
