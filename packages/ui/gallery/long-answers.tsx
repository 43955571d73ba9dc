/*
 * Measures long Markdown in two ways: one answer grows over about ten seconds, and the same text
 * is mounted whole on demand. Both specimens share one string built when the page is created.
 * Writing goes from ready through writing to done, and data-answer exposes that state in the DOM,
 * with fresh marking the second copy.
 */
import { Button } from '@tevu/ui/button.tsx';
import { type BodyMessage, MessageBody } from '@tevu/ui/features/message-text/message-body.tsx';
import { createSignal, onCleanup, Show } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

const length = 100_000;
/** As fast as no agent writes. */
const charactersPerSecond = 10_000;

/**
 * The number runs through the prose, table, code and formulas, so no two sections are equal. Part
 * 3, for example, speaks of 111 queries, 633 files and batches of 30. Doubled backslashes leave
 * single ones for the formula.
 */
const section = (number: number): string => `## Part ${number}

The export of **month ${number}** asks the database for \`lineItems\` once per invoice. That is *${number * 37} queries*, and they take most of the time. See [the notes](https://example.com/${number}) and \`src/export/nightly-${number}.ts\`.

- All ${number * 211} files match the old output byte for byte.
- Memory rises a little, because a **whole batch** stays there
  - in batches of ${number * 10}
  - with one connection

| Run | Queries | Time | Memory |
|:--|--:|--:|--:|
| Last night | ${number * 1824} | 41 min | 310 MB |
| This branch | ${number} | 1 min 52 s | 342 MB |

\`\`\`ts
// Part ${number}
for (const batch of chunk(invoices, ${number * 10})) {
  const items = await lineItems.forInvoices(batch)
  await writer.append(batch, items, { label: "part ${number}" })
}
\`\`\`

With $n_{${number}}$ invoices the database answers

$$
q(n) = ${number} + \\left\\lceil \\frac{n}{b_{${number}}} \\right\\rceil
$$

queries instead of $n + ${number}$.

`;

/**
 * Adds whole sections until the length is reached and then cuts to exactly 100,000 characters, so
 * the end may fall inside a table, a code block or a formula.
 */
const longAnswer = (): string => {
  let text = '';
  for (let number = 1; text.length < length; number += 1) text += section(number);
  return text.slice(0, length);
};

/** A long answer that comes in small pieces, and the same one drawn at once when it is there. */
export default () => {
  const text = longAnswer();
  const [written, setWritten] = createSignal(0);
  const [state, setState] = createSignal<'ready' | 'writing' | 'done'>('ready');
  const [isOpen, setOpen] = createSignal(false);
  let frame = 0;
  const message = (body: string, streaming = false): BodyMessage => ({ id: 'answer', author: 'agent', body, streaming });
  // The button is disabled while writing, so two loops never run at once.
  const write = () => {
    const start = performance.now();
    setState('writing');
    const next = () => {
      // Progress follows elapsed time and not the number of frames, so a slow frame is caught up
      // by a larger piece: 16 ms bring 160 characters, 100 ms bring 1,000. The cap at the text's
      // length is what ends the loop.
      setWritten(Math.min(text.length, Math.floor(((performance.now() - start) / 1000) * charactersPerSecond)));
      if (written() < text.length) frame = requestAnimationFrame(next);
      else setState('done');
    };
    frame = requestAnimationFrame(next);
  };
  // Each step overwrites the handle, so this cancels the one pending frame. Before the first press
  // it is 0, which no frame ever has.
  onCleanup(() => cancelAnimationFrame(frame));
  return (
    <>
      <Specimen title={`An answer of ${length.toLocaleString('en')} characters`}>
        <Button disabled={state() === 'writing'} onClick={write}>
          Write it
        </Button>
        <div data-answer={state()}>
          <Show when={state() !== 'ready'}>
            <MessageBody message={message(text.slice(0, written()), state() === 'writing')} />
          </Show>
        </div>
      </Specimen>
      <Specimen title="The same one, opened later">
        <Button variant="secondary" onClick={() => setOpen((open) => !open)}>
          Open it
        </Button>
        <div data-answer="fresh">
          <Show when={isOpen()}>
            <MessageBody message={message(text)} />
          </Show>
        </div>
      </Specimen>
    </>
  );
};
