import { For, Show } from 'solid-js';
import { cx } from '../../cx.ts';
import { Skeleton } from '../../surface.tsx';
import './chat-skeleton.css';

/** Bubbles of one author, one below the other. */
export interface SkeletonRun {
  readonly side: 'in' | 'out';
  /** Their widths, in percent. */
  readonly bubbles: readonly number[];
}
interface ChatSkeletonProps {
  readonly runs?: readonly SkeletonRun[] | undefined;
  readonly faces?: boolean | undefined;
  /** For those who do not see it. */
  readonly label: string;
  readonly class?: string | undefined;
}

const RUNS: readonly SkeletonRun[] = [
  { side: 'in', bubbles: [52, 74] },
  { side: 'out', bubbles: [38] },
  { side: 'in', bubbles: [80, 64, 30] },
  { side: 'out', bubbles: [46] },
  { side: 'in', bubbles: [68] },
];

/** Stands where messages are about to appear. */
export const ChatSkeleton = (props: ChatSkeletonProps) => (
  <div class={cx('chat-skeleton', props.class)}>
    <span class="tevu-visually-hidden">{props.label}</span>
    <For each={props.runs ?? RUNS}>
      {({ side, bubbles }) => (
        <div class="chat-skeleton-run" data-side={side}>
          <Show when={side === 'in' && props.faces !== false}>
            <Skeleton class="chat-skeleton-face" />
          </Show>
          <For each={bubbles}>{(width) => <Skeleton class="chat-skeleton-bubble" style={{ width: `${width}%` }} />}</For>
        </div>
      )}
    </For>
  </div>
);
