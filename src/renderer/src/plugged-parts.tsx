import { type Component, createComponent, ErrorBoundary, For } from 'solid-js';
import type { Plug } from './plugs.ts';

interface PluggedPartsProps<Given extends object> {
  readonly plugs: readonly (Plug & { readonly content: Component<Given> })[];
  /** What each of them gets. */
  readonly given: Given;
}

/** Draws the parts that features add to a place. One that fails is left out, and the others stay. */
export const PluggedParts = <Given extends object>(props: PluggedPartsProps<Given>) => (
  <For each={props.plugs}>
    {({ id, content }) => (
      <ErrorBoundary
        fallback={(error) => {
          console.error(`[tevu] ${id} could not be drawn.`, error);
          return null;
        }}
      >
        {createComponent(content, props.given)}
      </ErrorBoundary>
    )}
  </For>
);
