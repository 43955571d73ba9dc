import { For } from 'solid-js';
import './stable-label.css';

export interface StableLabelProps {
  /** Every text that the label may show. */
  labels: readonly string[];
  /** The place of the one that it shows now. */
  active: number;
  /** Whether screen readers say a change. */
  live?: boolean | undefined;
}

/** A text that changes without changing its width, so that what stands beside it keeps its place. */
export const StableLabel = (props: StableLabelProps) => (
  <span class="tevu-stable-label">
    <span class="tevu-stable-label-text" aria-live={props.live ? 'polite' : undefined}>
      {props.labels[props.active]}
    </span>
    <For each={props.labels}>
      {(label) => (
        <span class="tevu-stable-label-sizer" aria-hidden="true">
          {label}
        </span>
      )}
    </For>
  </span>
);
