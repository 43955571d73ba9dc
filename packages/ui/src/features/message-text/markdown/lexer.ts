import { markerLength } from '@tevu/contracts/message-markers';
import {
  Hooks,
  Lexer,
  type MarkedOptions,
  type Token,
  Tokenizer,
  type TokenizerExtension,
  type Tokens,
  type TokensList,
} from 'marked';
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

/** No formula is longer. Without a limit, thousands of beginnings without an end would each be searched to the end of the text. */
const longest = { block: 8000, inline: 2000 };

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
    const end = source.slice(0, longest.block).indexOf(displayEnds[mark] ?? mark, opening.length);
    // A mark alone on its line surely begins a formula, whose end may still come. Beside words it may as well be money, and holds
    // only up to the next blank line: text that is finished must not change again.
    const isAlone = /^[ \t]*\n/.test(source.slice(opening.length));
    if (end < 0) {
      const isLast = isAlone && source.length < longest.block && growingText?.trimEnd().endsWith(source.trimEnd());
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
    const near = source.slice(0, longest.inline);
    for (const [pattern, isDisplay] of inlineFormulas) {
      const [raw, content] = pattern.exec(near) ?? [];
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

const MOST_CELLS = 10_000;
/** Deeper than anybody writes. Each level is drawn inside the one above, for which the browser has only so much room. */
export const DEEPEST = 30;
const LONGEST_HEADING = 2000;
const MOST_EMPHASIS_MARKS = 2000;
const hasManyEmphasisMarks = (text: string): boolean =>
  text.length > MOST_EMPHASIS_MARKS && (text.match(/[*_]/g)?.length ?? 0) > MOST_EMPHASIS_MARKS;

/** A short text can ask for more work than anybody waits for. What goes that far is no table or heading, but words. */
class BoundedTokenizer extends Tokenizer {
  #depth = 0;

  #deeper<Found>(read: () => Found): Found | undefined {
    if (this.#depth === DEEPEST) return undefined;
    this.#depth += 1;
    try {
      return read();
    } finally {
      this.#depth -= 1;
    }
  }

  override blockquote(source: string): Tokens.Blockquote | undefined {
    return this.#deeper(() => super.blockquote(source));
  }

  override list(source: string): Tokens.List | undefined {
    return this.#deeper(() => super.list(source));
  }

  /** Rows get the cells that they lack: a page of text could hold a million. */
  override table(source: string): Tokens.Table | undefined {
    const marks = source.indexOf('\n') + 1;
    const [marksLine = ''] = /^[ \t|:-]*/.exec(source.slice(marks)) ?? [];
    const columns = marksLine.split('|').length;
    if (marks > 0 && columns > 1 && columns * source.length > MOST_CELLS) {
      const [table = ''] = source.split(/\n[ \t]*\n/, 1);
      const cells = columns * table.split('\n').length;
      if (cells > MOST_CELLS && cells > table.length) return undefined;
    }
    return super.table(source);
  }

  /** Every paragraph is searched to its end for the line that would make it one. */
  override lheading(source: string): Tokens.Heading | undefined {
    const end = source.length > LONGEST_HEADING ? source.lastIndexOf('\n', LONGEST_HEADING) : source.length;
    return end < 0 ? undefined : super.lheading(source.slice(0, end + 1));
  }
}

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
    tokenizer: new BoundedTokenizer(),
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
    if (hasManyEmphasisMarks(source)) return void run.push(asWritten(source));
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
