import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { expect, test } from 'vitest';
import { MessageScopeProvider } from './message-scope.tsx';
import { MessageText } from './message-text.tsx';

const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** Writes a text in ten parts, and answers what stands there in the end. */
const write = async (text: string): Promise<string> => {
  const [written, setWritten] = createSignal('');
  const [streaming, setStreaming] = createSignal(true);
  const place = document.body.appendChild(document.createElement('div'));
  const end = render(
    () => (
      <MessageScopeProvider value={{}}>
        <MessageText text={written()} streaming={streaming()} />
      </MessageScopeProvider>
    ),
    place,
  );
  for (let part = 1; part <= 10; part += 1) {
    setWritten(text.slice(0, (text.length * part) / 10));
    await frame();
  }
  setStreaming(false);
  await frame();
  const drawn = place.textContent;
  end();
  place.remove();
  return drawn;
};

test.each([
  ['quotes', '> '.repeat(2000)],
  ['lists', '- '.repeat(2000)],
  ['quotes and lists', '> - '.repeat(1000)],
  ['emphasis', '*a _b '.repeat(450) + 'c_ d* '.repeat(450)],
])('%s inside each other thousands of times are drawn as words', async (_, text) => {
  expect(await write(`${text}the end`)).toContain('the end');
});

test('a letter keeps no more marks than can be fitted to it', async () => {
  const pile = `a${'\u0301'.repeat(75_000)}`;
  expect((await write(`Words ${pile}\n\n\`\`\`\n${pile}\n\`\`\`\n`)).length).toBeLessThan(200);
});
