import { createSignal, Index, type JSX, onCleanup, type ParentProps, Show, untrack } from 'solid-js';
import { inLaterFrame } from '../frame-budget.ts';
import type { BlockNode } from '../markdown/message-nodes.ts';
import { createNearScreenWatch, type WatchNearScreen } from '../near-screen.ts';
import { Block } from './block-nodes.tsx';
import type { Drawing } from './drawing.ts';

/** A text with more blocks is laid out and drawn in parts. */
export const LONG_TEXT_BLOCKS = 60;
/** Whoever comes to a chat sees the end of its last answer, so that is there at once. */
const atOnce = 20;

/** Keeps the place of a block until a frame has time for it, or the reader comes near. */
const Later = (props: ParentProps<{ watch: WatchNearScreen }>): JSX.Element => {
  const [isDrawn, setDrawn] = createSignal(false);
  const draw = () => void setDrawn(true);
  onCleanup(inLaterFrame(draw));
  return (
    <Show when={isDrawn()} fallback={<div class="tevu-message-later" ref={(place) => props.watch(place, { onNear: draw })} />}>
      {props.children}
    </Show>
  );
};

/** The blocks of a whole text. Those that come while it grows are drawn as they come. */
export const MessageBlocks = (props: { nodes: readonly BlockNode[]; on: Drawing }) => {
  const count = untrack(() => props.nodes.length);
  const later = count > LONG_TEXT_BLOCKS ? count - atOnce : 0;
  const watch = later > 0 ? createNearScreenWatch() : undefined;
  return (
    <Index each={props.nodes}>
      {(node, index) => {
        const block = () => <Block node={node()} on={props.on} />;
        return watch && index < later ? <Later watch={watch}>{block()}</Later> : block();
      }}
    </Index>
  );
};
