import { createRenderEffect, createSignal, For, on } from 'solid-js';

interface Words {
  /** One plain text. */
  readonly old: string;
  /** Each has an element of its own, which fades in as it comes. */
  readonly fresh: readonly { readonly text: string }[];
}

/** So many additions come before the first of them has surely faded in. */
const mostFresh = 8;

const grown = ({ old, fresh }: Words, text: string): Words => {
  const shown = old + fresh.map((piece) => piece.text).join('');
  if (shown === '' || !text.startsWith(shown)) return { old: text, fresh: [] };
  if (text === shown) return { old, fresh };
  const faded = fresh.length < mostFresh ? [] : fresh.slice(0, 1);
  const next = [...fresh.slice(faded.length), { text: text.slice(shown.length) }];
  return { old: old + faded.map((piece) => piece.text).join(''), fresh: next };
};

/** The place where an agent writes: what it adds fades in. */
export const GrowingText = (props: { text: string }) => {
  const [words, setWords] = createSignal<Words>({ old: props.text, fresh: [] });
  createRenderEffect(
    on(
      () => props.text,
      (text) => void setWords((before) => grown(before, text)),
      { defer: true },
    ),
  );
  return (
    <>
      {words().old}
      <For each={words().fresh}>{(piece) => <span class="tevu-message-fresh">{piece.text}</span>}</For>
    </>
  );
};
