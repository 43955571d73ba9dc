import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type ParsedMessage, parseMessage, readMessage } from './parse.ts';

/** A bit of everything, with the places where a reader that only looks at the end goes wrong. */
const everything = `# Report *one*

Words with **bold and \`code\`**, _em_, ~~old~~, [a link](https://a.example/x?a=1&amp;b=2) and https://b.example/path.
#1234 still belongs to the paragraph\\
and so does this.

- first
- second with **bold**

  and a paragraph
  \`\`\`sh
  echo "in a list"
  \`\`\`

- third
1. one
2. two
   - nested

- [x] done
- [ ] open

| Run | Queries | Time |
|:--|--:|:-:|
| Last *night* | 18,241 | 41 \\| min |
| This branch | 38 | 1<br>min |

> quoted
> - list
>
> more

$$
x = \\frac{1}{2}

y
$$

Costs $5 and $10, or $a^2$ and \\(b\\). Text
\\[
z
\\]
Setext
===

    indented code

<details>
<summary>html</summary>
</details>

~~~ts
const a = 1;

const b = 2;
~~~
***
Tag @[Ann](agent:1) and @[my plan](quote:workspace-file:my plan.md#L3), file [notes](my notes/a b.md) and ![picture](https://c.example/p.png)

The end`;

const sayings = (text: string, options: { growing?: boolean } = {}) => readMessage(text, options.growing === true).blocks;

test('a text that grows letter by letter reads like one that came whole, at every letter', () => {
  const whole = sayings(everything);
  let parsed = parseMessage('', true);
  for (let length = 1; length <= everything.length; length += 1) {
    parsed = parseMessage(everything.slice(0, length), true, parsed);
    expect(parsed.blocks, everything.slice(0, length).slice(-40)).toEqual(
      sayings(everything.slice(0, length), { growing: true }),
    );
  }
  expect(parseMessage(everything, false, parsed).blocks).toEqual(whole);
});

test('only the end of a growing text is read and made anew', () => {
  const before = parseMessage('# One\n\nTwo\n\n- a\n- b\n\nThr', true);
  const after = parseMessage('# One\n\nTwo\n\n- a\n- b\n\nThree words', true, before);
  expect(after.blocks).toHaveLength(4);
  for (const index of [0, 1, 2]) expect(after.blocks[index]).toBe(before.blocks[index]);
  const finished = parseMessage(after.text, false, after);
  for (const index of [0, 1, 2]) expect(finished.blocks[index]).toBe(before.blocks[index]);
});

test('a link definition reaches back to what was read long ago', () => {
  const text = 'See [the notes][n].\n\nMore.\n\n[n]: https://a.example';
  const parsed = parseMessage(text, true, parseMessage(text.slice(0, 30), true));
  expect(parsed.blocks).toEqual(sayings(text, { growing: true }));
  expect(JSON.stringify(parsed.blocks[0])).toContain('"target":"https://a.example"');
});

test('thousands of nested quotes are words', () => {
  const text = `${'>'.repeat(20_000)} deep`;
  expect(sayings(text)).toMatchObject([{ type: 'paragraph', children: [{ type: 'text', text }] }]);
});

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
const places = fc.array(fc.nat(120), { maxLength: 30 });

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
