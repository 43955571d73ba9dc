import type { Accessor, Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';

/** Something that rises over the workspace, such as a dialog, from the default export of a `*.surface.ts`. */
export interface Surface extends Plug {
  /** Not in the window of a single chat. */
  readonly isForMainWindow?: boolean;
  /**
   * Called once in each server scope, and the place for the keys that open the surface. The content is there while the answer is
   * true, and closes itself.
   */
  readonly useOpen: () => Accessor<boolean>;
  readonly content: Component;
}

export const surfaces = plugsOf<Surface>(import.meta.glob<Surface>('../../**/*.surface.ts', { eager: true, import: 'default' }));
