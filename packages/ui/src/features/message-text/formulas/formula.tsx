import { createEffect, createMemo, createSignal, on, onCleanup, Show } from 'solid-js';
import { CodeBlock } from '../code/code-block.tsx';
import { withinFrame } from '../frame-budget.ts';
import './formula.css';
import { renderMath } from './typesetting.ts';

/** The markup as soon as a frame has time for it. */
const createMarkup = (source: () => string, isDisplay: () => boolean) => {
  const [markup, setMarkup] = createSignal<string | null>();
  const formula = createMemo(() => [source(), isDisplay()] as const);
  createEffect(
    on([formula, () => renderMath('', false)], ([[tex, display]]) => {
      onCleanup(withinFrame(() => setMarkup(renderMath(tex, display))));
    }),
  );
  return markup;
};

/** A formula between words. Until it is set, and when it cannot be read, it is what was written. */
export const Formula = (props: { source: string; isDisplay: boolean; raw: string }) => {
  const markup = createMarkup(
    () => props.source,
    () => props.isDisplay,
  );
  return (
    <Show when={markup()} fallback={<code>{props.raw}</code>}>
      {(found) => <span class="tevu-formula" data-display={props.isDisplay ? '' : undefined} innerHTML={found()} />}
    </Show>
  );
};

/** A formula on lines of its own. */
export const BlockFormula = (props: { source: string; isGrowing: boolean }) => {
  const markup = createMarkup(
    () => props.source,
    () => true,
  );
  return (
    <Show when={markup()} fallback={<CodeBlock code={props.source} language="latex" streaming={props.isGrowing} />}>
      {(found) => <div class="tevu-formula" data-display="" innerHTML={found()} />}
    </Show>
  );
};
