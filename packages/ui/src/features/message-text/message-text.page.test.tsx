import * as fc from 'fast-check';
import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { expect, test } from 'vitest';
import { type ParsedMessage, readMessage } from './markdown/parse.ts';
import { MessageScopeProvider } from './message-scope.tsx';
import { MessageText } from './message-text.tsx';

/** Beginnings, ends and middles of everything that a text can hold, and of what only looks like it. */
const pieces = [
  ...['\n', '\n\n', '\n\n\n', ' ', '  ', '    ', '\t', '\r\n', '\\', '\\\n'],
  ...['word', 'two words', '日本語', 'a_b_c', '2*3*4', '1', '12', '1.', '1. ', '2) ', '- ', '-', '* ', '+', '- [x] ', '- [ ]'],
  ...['# ', '###', '===', '---', '***', '> ', '>', '|', '| a | b |\n|--|:-:|\n', '| c | d |\n', '\\|', ':--'],
  ...['```', '````', '~~~', '```ts\n', '`', '``', '*', '**', '_', '__', '~~', '***bold***'],
  ...['$', '$$', '$$\n', '$$x', '\\[', '\\]', '\\(', '\\)', '$5', '\\frac{1}{2}'],
  ...['[', ']', '](', ')', '[a](b', '[a](https://a.example)', '[a]', '[a]: https://a.example\n', '![p](https://c.example/p.png)'],
  ...[
    '<',
    '>',
    '<br>',
    '<div>',
    '</div>',
    '<!--',
    '-->',
    '<script>',
    '&amp;',
    '&',
    'https://b.example/x',
    '@[Ann](agent:1)',
    '@[',
  ],
];
const documents = fc.array(fc.constantFrom(...pieces), { minLength: 1, maxLength: 30 }).map((found) => found.join(''));
const places = fc.array(fc.nat(700), { maxLength: 30 });

const attachments = [
  {
    id: 'plan',
    name: 'plan.md',
    size: 10,
    kind: 'file',
    mimeType: 'text/markdown',
    previewKind: 'text',
    previewUrl: null,
  },
] as const;
const scope = { agents: [{ id: 'ann', name: 'Ann' }], onOpenFile: () => {}, onOpenLink: () => {}, onSelectAgent: () => {} };

const draw = (text: () => string, streaming: () => boolean) => {
  const place = document.createElement('div');
  document.body.append(place);
  const end = render(
    () => (
      <MessageScopeProvider value={scope}>
        <MessageText text={text()} streaming={streaming()} attachments={attachments} />
      </MessageScopeProvider>
    ),
    place,
  );
  return {
    place,
    end: () => {
      end();
      place.remove();
    },
  };
};

const report = `# Report on *plan.md*

Words with **bold**, \`src/a.ts:3\`, Shared/b c.txt and @Ann, [a link](https://a.example/x) and @[Ann](agent:ann).

- [x] done **now**
- second

  with a paragraph

3. three
4. four

| Run | Time |
|:--|--:|
| Last *night* | 41 \\| min |

> quoted
> - list

Costs $5 and $10. <b>No markup</b> <img src=x onerror=alert(1)> [x](javascript:alert(1))

\`\`\`
code
\`\`\`

![picture](https://c.example/p.png) **end`;

test('whatever comes in pieces reads in the end like what came whole', async () => {
  await fc.assert(
    fc.property(documents, places, (text, cuts) => {
      let parsed: ParsedMessage | undefined;
      for (const cut of cuts.toSorted((a, b) => a - b)) parsed = readMessage(text.slice(0, cut), true, parsed);
      expect(readMessage(text, false, parsed).blocks).toEqual(readMessage(text, false).blocks);
    }),
    { numRuns: 3000 },
  );
});

const inTheEnd = (text: string, cuts: readonly number[]): string => {
  const [written, setWritten] = createSignal(cuts.length === 0 ? text : '');
  const [streaming, setStreaming] = createSignal(cuts.length > 0);
  const { place, end } = draw(written, streaming);
  for (const cut of cuts.toSorted((a, b) => a - b)) setWritten(text.slice(0, cut));
  setWritten(text);
  setStreaming(false);
  const drawn = place.innerHTML;
  end();
  return drawn;
};

test('whatever way a text comes, in the end it stands there like one that was drawn at once', async () => {
  const text = fc.oneof(fc.constant(report), documents);
  await fc.assert(
    fc.property(text, places, (written, cuts) => {
      expect(inTheEnd(written, cuts)).toBe(inTheEnd(written, []));
    }),
    { numRuns: 250 },
  );
});
