import { expect, test, vi } from 'vitest';
import { renderMath } from '../formulas/typesetting.ts';
import { messageWords } from './message-words.ts';
import { parseMessage, readMessage } from './parse.ts';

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

test('of thousands of nested quotes the first are quotes, and the rest are words', () => {
  let [node] = readMessage(`${'>'.repeat(20_000)} deep`, false).blocks;
  let depth = 0;
  for (; node?.type === 'quote'; depth += 1) [node] = node.children;
  expect(node).toMatchObject({ type: 'paragraph', raw: `${'>'.repeat(20_000 - depth)} deep` });
});

test('what a short text could ask for without end stays words', async () => {
  const emphasis = '*a_'.repeat(30_000);
  expect(sayings(emphasis)).toMatchObject([{ type: 'paragraph', children: [{ type: 'text', text: emphasis }] }]);
  const table = (columns: number, rows: string): string => `${'a|'.repeat(columns)}\n${'-|'.repeat(columns)}\n${rows}`;
  expect(sayings(table(20_000, 'a\n'.repeat(20_000)))).toMatchObject([{ type: 'paragraph' }]);
  expect(sayings(table(200, `${'a|'.repeat(200)}\n`.repeat(100)))).toMatchObject([{ type: 'table' }]);

  const setFormula = (source: string) =>
    vi.waitUntil(() => renderMath(source, true) !== undefined && { markup: renderMath(source, true) });
  const words = (length: number) => `\\def\\a{${'x'.repeat(length)}}${'\\a'.repeat(length)}`;
  expect(await setFormula(words(1000))).toEqual({ markup: null });
  expect(await setFormula(words(10))).toEqual({ markup: expect.stringContaining('katex') });
});

test('the words of a message stand alone, for lists', () => {
  const words = messageWords(everything);
  expect(words).toMatch(/^Report one Words with bold and code, em, old, a link and https:\/\/b\.example\/path\./);
  expect(words).toContain('Run Queries Time Last night 18,241');
  expect(words).toContain('quoted list more');
});
