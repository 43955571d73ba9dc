import { type ImageGeneration, noImages } from '../../backend/neighbours/image-generation.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly images: ImageGeneration;
  }
}

export const builders = {
  // TODO(images): take over the pictures that programs make.
  images: () => noImages,
} satisfies Builders;
