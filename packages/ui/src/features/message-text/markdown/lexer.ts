import { markerLength } from '@tevu/contracts/message-markers';
import { Hooks, Lexer, type MarkedOptions, type Token, type TokenizerExtension, type TokensList } from 'marked';
import { localFileTarget } from '../files/local-files.ts';

/** What this lexer reads beyond GitHub's Markdown. */
export interface FormulaToken {
  readonly type: 'formula';
  readonly raw: string;
  readonly source: string;
  /** Stands on lines of its own, or is drawn as if it did. */
  readonly isDisplay: boolean;
}
export interface TagToken {
  readonly type: 'tag';
  readonly raw: string;
}

const formula = (raw: string, source: string, isDisplay: boolean): FormulaToken => ({
  type: 'formula',
  raw,
  source: source.trim(),
  isDisplay,
});

const displayStart = /^ {0,3}(\$\$|\\\[)/;
const displayEnds: Readonly<Record<string, string>> = { $$: '$$', '\\[': '\\]' };

/** A formula between "$$" or "\[" and its end, on lines of its own. The end of a growing text may still lack it. */
const blockFormula = (growingText: string | undefined): TokenizerExtension => ({
  name: 'block-formula',
  level: 'block',
  start(source) {
    const next = /\n {0,3}(?:\$\$|\\\[)/.exec(source);
    return next ? next.index + 1 : undefined;
  },
  tokenizer(source) {
    const [opening, mark = ''] = displayStart.exec(source) ?? [];
    if (opening === undefined) return undefined;
    const end = source.indexOf(displayEnds[mark] ?? mark, opening.length);
    // A mark alone on its line surely begins a formula, whose end may still come. Beside words it may as well be money, and holds
    // only up to the next blank line: text that is finished must not change again.
    const isAlone = /^[ \t]*\n/.test(source.slice(opening.length));
    if (end < 0) {
      const isLast = isAlone && growingText?.trimEnd().endsWith(source.trimEnd());
      return isLast ? formula(source, source.slice(opening.length), true) : undefined;
    }
    if (!isAlone && /\n[ \t]*\n/.test(source.slice(opening.length, end))) return undefined;
    const [rest] = /^[ \t]*(?:\n+|$)/.exec(source.slice(end + 2)) ?? [];
    if (rest === undefined) return undefined;
    return formula(source.slice(0, end + 2 + rest.length), source.slice(opening.length, end), true);
  },
});

/** "$5 and $10" are prices: a formula touches its marks, and no digit follows it. */
const inlineFormulas: readonly (readonly [RegExp, boolean])[] = [
  [/^\$\$([^$]+)\$\$/, true],
  [/^\$(?![\s$])((?:\\[^\n]|[^\\$\n])*?[^\s\\$])\$(?!\d)/, false],
  [/^\\\[((?:[^\\]|\\[^\]])+)\\\]/, true],
  [/^\\\(((?:[^\\]|\\[^)])+)\\\)/, false],
];

const inlineFormula: TokenizerExtension = {
  name: 'inline-formula',
  level: 'inline',
  start: (source) => source.indexOf('$'),
  tokenizer(source, tokens) {
    if (source[0] !== '$' && source[0] !== '\\') return undefined;
    if (source[0] === '$' && /[\p{L}\p{N}$]$/u.test(tokens.at(-1)?.raw ?? '')) return undefined;
    for (const [pattern, isDisplay] of inlineFormulas) {
      const [raw, content] = pattern.exec(source) ?? [];
      if (raw !== undefined && content !== undefined) return formula(raw, content, isDisplay);
    }
    return undefined;
  },
};

/** "@[name](kind:id)", as the composer writes it. Its name is no Markdown, and its id may hold spaces. */
const tag: TokenizerExtension = {
  name: 'tag',
  level: 'inline',
  start: (source) => source.indexOf('@['),
  tokenizer(source) {
    const length = source.startsWith('@[') ? markerLength(source) : 0;
    return length === 0 ? undefined : { type: 'tag', raw: source.slice(0, length) };
  },
};

/**
 * Models write links to files in two forms that are none in Markdown: with a space in the path, and with an escaped bracket.
 * Left as text, the path would end at the space and open a file that is not there.
 */
const brokenFileLinks: readonly RegExp[] = [
  /^\[([^\]\n]+)\]\(([^()<>"'\n]*\s[^()<>"'\n]*)\)/,
  /^\[([^\]\n]+)\]\\\(<([^<>\n]+)>\\?\)/,
];
const hasBrokenFileLink = /\]\\\(<|\]\([^()<>"'\n]*\s/;

const fileLink: TokenizerExtension = {
  name: 'file-link',
  level: 'inline',
  tokenizer(source, tokens) {
    if (source[0] !== '[' || this.lexer.state.inRawBlock || tokens.at(-1)?.raw.endsWith('!')) return undefined;
    for (const pattern of brokenFileLinks) {
      const [raw, label, target = ''] = pattern.exec(source) ?? [];
      if (raw === undefined || label === undefined || localFileTarget(target) === undefined) continue;
      return { type: 'link', raw, href: target.trim(), text: label, tokens: this.lexer.inlineTokens(label) };
    }
    return undefined;
  },
};

/** Emphasis must not end inside a formula. */
const formulaMask = Object.assign(new Hooks(), {
  emStrongMask: (source: string) =>
    source.replace(/\$[^$\n]+\$|\\\([^\n]+?\\\)/g, (found) => `[${'a'.repeat(found.length - 2)}]`),
});

/** Each extension costs time at every word, so a text is read only with those that it can need. */
const optionsFor = (text: string, isGrowing: boolean): MarkedOptions => {
  const hasFormula = text.includes('$') || text.includes('\\(') || text.includes('\\[');
  const block = hasFormula ? [blockFormula(isGrowing ? text : undefined)] : [];
  const inline = [
    ...(text.includes('@[') ? [tag] : []),
    ...(hasBrokenFileLink.test(text) ? [fileLink] : []),
    ...(hasFormula ? [inlineFormula] : []),
  ];
  const starts = (extensions: readonly TokenizerExtension[]) => extensions.flatMap(({ start }) => start ?? []);
  return {
    gfm: true,
    hooks: hasFormula ? formulaMask : null,
    extensions: {
      renderers: {},
      childTokens: {},
      block: block.map(({ tokenizer }) => tokenizer),
      inline: inline.map(({ tokenizer }) => tokenizer),
      startBlock: starts(block),
      startInline: starts(inline),
    },
  };
};

const asWritten = (text: string): Token => ({ type: 'text', raw: text, text });

/** Runs of words that nobody has read yet, by their tokens, which are still missing. */
const unread = new WeakMap<readonly Token[], () => void>();

/** The tokens of a run of words. They are read when they are first asked for: of a long text the reader sees a small part. */
export const inlineTokens = (run: Token[]): readonly Token[] => {
  const read = unread.get(run);
  unread.delete(run);
  read?.();
  return run;
};

const readLater = (lexer: Lexer, source: string, run: Token[]): void => {
  unread.set(run, () => {
    const given = run.length;
    lexer.state.inRawBlock = false;
    try {
      lexer.inlineTokens(source, run);
    } catch {
      run.splice(given, run.length, asWritten(source));
    }
  });
};

/** The blocks of a text without carriage returns. Their sources, joined, are the text; the words in them are `inlineTokens`. */
export const lexBlocks = (text: string, isGrowing: boolean): TokensList => {
  const lexer = new Lexer(optionsFor(text, isGrowing));
  try {
    lexer.blockTokens(text, lexer.tokens);
  } catch {
    // Thousands of nested quotes exhaust the stack.
    const words = asWritten(text);
    return Object.assign([{ type: 'paragraph', raw: text, text, tokens: [words] }] as Token[], { links: {} });
  }
  for (const { src, tokens } of lexer.inlineQueue.splice(0)) readLater(lexer, src, tokens);
  return lexer.tokens;
};

/** The first text takes many times as long as any other, because its patterns are built for it. Nobody should wait for that. */
requestIdleCallback(() => {
  const sample = '# *a*\n\n- **b** `c` [d](e)\n\n> f\n\n| g |\n|--|\n| $h$ |\n\n```\ni\n```\n';
  for (const token of lexBlocks(sample, true)) if ('tokens' in token && token.tokens) inlineTokens(token.tokens);
});
