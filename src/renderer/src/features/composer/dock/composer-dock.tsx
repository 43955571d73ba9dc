import type { JSX } from 'solid-js';
import './composer-dock.css';

export interface ComposerDockProps {
  /** Above the words: what the message answers, and its files. */
  readonly top?: JSX.Element;
  readonly editor: JSX.Element;
  readonly below?: JSX.Element;
  /** The first controls of the row below the words. */
  readonly start?: JSX.Element;
  /** The last ones, with the button that sends. */
  readonly end?: JSX.Element;
}

/** The frame of every field in which people write messages. */
export const ComposerDock = (props: ComposerDockProps) => (
  <div class="composer composer-dock" data-slot="composer-dock">
    {props.top}
    {props.editor}
    {props.below}
    <div class="composer-toolbar">
      {props.start}
      <span class="composer-toolbar-space" />
      {props.end}
    </div>
  </div>
);
