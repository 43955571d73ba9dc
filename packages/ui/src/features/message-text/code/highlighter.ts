import { type Accessor, createEffect, createSignal, on, onCleanup } from 'solid-js';
import { type CodeLine, codeLines } from './code-lines.ts';
import type { HighlightAnswer, HighlightRequest } from './highlighting-worker.ts';
import { highlighterLanguage } from './languages.ts';

let worker: Worker | undefined;
let blocks = 0;
const waiting = new Map<number, (answer: HighlightAnswer | undefined) => void>();

const startWorker = (): Worker => {
  const started = new Worker(new URL('./highlighting-worker.ts', import.meta.url), { type: 'module' });
  started.addEventListener('message', ({ data }: MessageEvent<HighlightAnswer>) => {
    const settle = waiting.get(data.block);
    waiting.delete(data.block);
    settle?.(data);
  });
  started.addEventListener('error', () => {
    // The next code starts another one.
    worker = undefined;
    for (const settle of waiting.values()) settle(undefined);
    waiting.clear();
  });
  return started;
};

const ask = (request: HighlightRequest): Promise<HighlightAnswer | undefined> => {
  worker ??= startWorker();
  worker.postMessage(request);
  return new Promise((settle) => waiting.set(request.block, settle));
};

/** So many lines get their colours between two frames. */
const linesPerFrame = 200;
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/**
 * The lines of a code that may still grow. A new line is plain at first, and gets its colours when the highlighter has seen
 * it. That is asked for the newest code only, and never again before it answered.
 */
export const createHighlightedLines = (code: Accessor<string>, language: Accessor<string>): Accessor<readonly CodeLine[]> => {
  blocks += 1;
  const block = blocks;
  const [lines, setLines] = createSignal<readonly CodeLine[]>(codeLines(code(), []));
  let isGone = false;
  let isBusy = false;
  onCleanup(() => {
    isGone = true;
    worker?.postMessage({ block, language: '', code: null, coloured: 0 } satisfies HighlightRequest);
  });

  const colour = async ({ from, lines: colours }: HighlightAnswer): Promise<void> => {
    for (let first = 0; first < colours.length && !isGone; first += linesPerFrame) {
      if (first > 0) await nextFrame();
      setLines((current) =>
        current.map((line, index) => {
          const tokens = index >= from + first && index < from + first + linesPerFrame ? colours[index - from] : undefined;
          // The code may have changed since it was sent.
          return tokens?.map(({ text }) => text).join('') === line.text ? { text: line.text, tokens } : line;
        }),
      );
    }
  };
  const highlight = async (): Promise<void> => {
    if (isBusy) return;
    isBusy = true;
    let seen: readonly string[] = [];
    while (!isGone && (seen[0] !== code() || seen[1] !== language())) {
      seen = [code(), language()];
      const plain = lines().findIndex(({ tokens }) => tokens === undefined);
      const answer = await ask({
        block,
        code: code(),
        language: highlighterLanguage(language()),
        coloured: plain < 0 ? lines().length : plain,
      });
      if (answer) await colour(answer);
    }
    isBusy = false;
  };

  createEffect(
    on([code, language], ([text]) => {
      setLines((before) => codeLines(text, before));
      void highlight();
    }),
  );
  return lines;
};
