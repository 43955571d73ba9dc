/** Colours code beside the page, so that a long program never holds up what a person does. */
import { all, createLowlight } from 'lowlight';
import type { CodeKind, CodeToken } from './code-lines.ts';

export interface HighlightRequest {
  /** The code block that asks. */
  readonly block: number;
  readonly language: string;
  /** Null when the block is gone. */
  readonly code: string | null;
  /** So many lines from the first on have their colours: only what changed since is answered. */
  readonly coloured: number;
}

export interface HighlightAnswer {
  readonly block: number;
  /** The line with which `lines` begin. */
  readonly from: number;
  readonly lines: readonly (readonly CodeToken[])[];
}

type Root = ReturnType<ReturnType<typeof createLowlight>['highlight']>;
type Content = Root['children'][number];

const highlighter = createLowlight(all);

const kinds: readonly (readonly [CodeKind, RegExp])[] = [
  ['added', /hljs-addition/],
  ['removed', /hljs-deletion/],
  ['comment', /hljs-(?:comment|quote|meta)/],
  ['string', /hljs-(?:string|regexp|char|link|code|selector-attr)/],
  ['function', /function_|hljs-(?:section|selector-id)/],
  ['type', /class_|hljs-(?:type|built_in|selector-class|title)/],
  ['number', /hljs-(?:number|literal|symbol|bullet|formula)/],
  ['keyword', /hljs-(?:keyword|tag|name|selector-tag|selector-pseudo|doctag|template-tag)/],
  ['name', /hljs-(?:attr|attribute|property|template-variable|variable)/],
];
const kindOf = (classes: unknown): CodeKind | undefined => {
  const name = Array.isArray(classes) ? classes.join(' ') : '';
  return kinds.find(([, pattern]) => pattern.test(name))?.[0];
};

const linesOf = (root: Root): CodeToken[][] => {
  const lines: CodeToken[][] = [[]];
  const walk = (nodes: readonly Content[], kind: CodeKind | undefined): void => {
    for (const node of nodes) {
      if (node.type === 'element') walk(node.children as Content[], kindOf(node.properties.className) ?? kind);
      if (node.type !== 'text') continue;
      node.value.split('\n').forEach((text, index) => {
        if (index > 0) lines.push([]);
        const line = lines.at(-1);
        const last = line?.at(-1);
        if (text === '' || !line) return;
        if (last && last.kind === kind) line[line.length - 1] = { ...last, text: last.text + text };
        else line.push(kind === undefined ? { text } : { text, kind });
      });
    }
  };
  walk(root.children, undefined);
  return lines;
};

const highlight = (code: string, language: string): readonly (readonly CodeToken[])[] => {
  try {
    return linesOf(highlighter.highlight(language, code));
  } catch {
    // An unknown language, or a grammar that gives up.
    return [];
  }
};

const isSame = (a: readonly CodeToken[], b: readonly CodeToken[] | undefined): boolean =>
  a.length === b?.length && a.every(({ text, kind }, index) => text === b[index]?.text && kind === b[index]?.kind);

const answered = new Map<number, HighlightAnswer['lines']>();

addEventListener('message', ({ data: { block, language, code, coloured } }: MessageEvent<HighlightRequest>) => {
  if (code === null) {
    answered.delete(block);
    return;
  }
  const lines = highlight(code, language);
  const before = answered.get(block) ?? [];
  const changed = lines.findIndex((line, index) => index >= coloured || !isSame(line, before[index]));
  const from = changed < 0 ? lines.length : changed;
  answered.set(block, lines);
  postMessage({ block, from, lines: lines.slice(from) } satisfies HighlightAnswer);
});
