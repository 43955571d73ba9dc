import { safeBrowserUrl } from '@tevu/contracts/external-links';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { fileReferenceName, isFileReference } from '../files/file-references.ts';
import { sharedFileTarget } from '../files/local-files.ts';
import type { ReferencedAgent } from '../message-scope.tsx';

/** A source that numbered marks such as "[2]" cite. */
export interface MessageCitation {
  readonly number: number;
  readonly label: string;
  readonly url: string;
  readonly host?: string | undefined;
}

/** A piece of plain words, and what it refers to. */
export type TextPart =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'agent'; readonly text: string; readonly agent: ReferencedAgent }
  | { readonly kind: 'attachment'; readonly text: string; readonly attachment: AttachmentSummary }
  | { readonly kind: 'shared-file'; readonly text: string; readonly path: string }
  | { readonly kind: 'link'; readonly text: string; readonly url: string }
  | { readonly kind: 'citation'; readonly text: string; readonly citation: MessageCitation };

export interface References {
  readonly agents: readonly ReferencedAgent[];
  readonly attachments: readonly AttachmentSummary[];
  readonly citations: readonly MessageCitation[];
}

interface Found {
  readonly start: number;
  readonly end: number;
  readonly part: TextPart;
}

const plain = (text: string): TextPart[] => (text === '' ? [] : [{ kind: 'text', text }]);

/** Cuts a text at what was found in it, which is in order. */
const cut = (text: string, found: readonly Found[]): readonly TextPart[] => {
  const parts: TextPart[] = [];
  let position = 0;
  for (const { start, end, part } of found) {
    parts.push(...plain(text.slice(position, start)), part);
    position = end;
  }
  parts.push(...plain(text.slice(position)));
  return parts;
};

/* ------------------------------------------------------------------ files */

const quotedSharedPath = /(["'“‘])([^"'“”‘’\n]*Shared[/\\][^"'“”‘’\n]+)["'”’]/g;
const sharedPath = /(?<![\w/\\~:-])(?:[^\s"'`<>|()[\]{}]*[/\\])?Shared[/\\][^\s"'`<>|()[\]{}]+/g;
const endPunctuation = /[.,;:!?]+$/;

const sharedFiles = (text: string, attachments: readonly AttachmentSummary[]): readonly Found[] => {
  if (!text.includes('Shared')) return [];
  const quoted = [...text.matchAll(quotedSharedPath)].map(({ index, 2: path = '' }) => ({ start: index + 1, path }));
  const words = [...text.matchAll(sharedPath)].map(({ index, 0: path }) => ({ start: index, path }));
  return [...quoted, ...words].flatMap(({ start, path: written }) => {
    const path = written.replace(endPunctuation, '');
    const name = fileReferenceName(path);
    if (sharedFileTarget(path) === undefined || !isFileReference(path)) return [];
    const attachment = attachments.find((file) => file.name === name);
    const part: TextPart = attachment
      ? { kind: 'attachment', text: attachment.name, attachment }
      : { kind: 'shared-file', text: name, path };
    return { start, end: start + path.length, part };
  });
};

const isNameCharacter = (character: string | undefined): boolean => character !== undefined && /[\p{L}\p{N}_-]/u.test(character);

/** Whether a name stands for itself, and is not the beginning or the end of a longer one. */
const isWholeName = (text: string, start: number, end: number): boolean => {
  if (isNameCharacter(text[start - 1])) return false;
  const next = text[end];
  return next === '.' ? !isNameCharacter(text[end + 1]) : !isNameCharacter(next);
};

const wordStart = /[^\s"'`<>|()[\]{}]*$/;
const address = /^[a-z][a-z0-9+.-]*:\/\//i;

const attachedFiles = (text: string, attachments: readonly AttachmentSummary[]): readonly Found[] =>
  attachments
    .toSorted((a, b) => b.name.length - a.name.length)
    .flatMap((attachment) => {
      const found: Found[] = [];
      const { name } = attachment;
      for (let at = text.indexOf(name); name !== '' && at >= 0; at = text.indexOf(name, at + name.length)) {
        if (!isWholeName(text, at, at + name.length)) continue;
        // The path in front of a name belongs to it.
        const [before = ''] = wordStart.exec(text.slice(0, at)) ?? [];
        const isPath = /[/\\]/.test(before);
        if (isPath && address.test(before)) continue;
        const start = isPath ? at - before.length : at;
        found.push({ start, end: at + name.length, part: { kind: 'attachment', text: name, attachment } });
      }
      return found;
    });

/** Whoever comes first in the list keeps its place in the text. */
const withoutOverlaps = (found: readonly Found[]): readonly Found[] => {
  const taken: Found[] = [];
  for (const one of found) {
    const next = taken.findIndex(({ start }) => start >= one.start);
    const place = next < 0 ? taken.length : next;
    if ((taken[place]?.start ?? Number.POSITIVE_INFINITY) < one.end || (taken[place - 1]?.end ?? 0) > one.start) continue;
    taken.splice(place, 0, one);
  }
  return taken;
};

const fileParts = (text: string, { attachments }: References): readonly TextPart[] =>
  cut(text, withoutOverlaps([...sharedFiles(text, attachments), ...attachedFiles(text, attachments)]));

/* --------------------------------------------------- links and agents */

const link = /\[([^\]\n]{1,500})\]\((https?:\/\/[^\s)]+)\)|https?:\/\/[^\s<>()]+/gi;

/** Links of texts that are no Markdown. */
const linkParts = (text: string): readonly TextPart[] =>
  cut(
    text,
    [...text.matchAll(link)].flatMap(({ 0: whole, 1: label, 2: target, index }) => {
      const written = target ?? whole;
      const shown = written.replace(endPunctuation, '');
      const url = safeBrowserUrl(shown);
      if (url === null) return [];
      const end = index + (label === undefined ? shown.length : whole.length);
      return { start: index, end, part: { kind: 'link', text: label ?? shown, url } };
    }),
  );

const matchers = new WeakMap<readonly ReferencedAgent[], RegExp>();
const agentTagMatcher = (agents: readonly ReferencedAgent[]): RegExp => {
  let matcher = matchers.get(agents);
  if (!matcher) {
    const names = agents
      .map(({ name }) => name)
      .filter((name) => name !== '')
      .toSorted((a, b) => b.length - a.length)
      .map((name) => RegExp.escape(name));
    matcher = new RegExp(`@(?:${names.join('|') || '(?!)'})(?=$|[\\s.,!?;:()[\\]{}])`, 'gi');
    matchers.set(agents, matcher);
  }
  return matcher;
};

const mentionParts = (text: string, { agents }: References): readonly TextPart[] => {
  if (agents.length === 0 || !text.includes('@')) return plain(text);
  return cut(
    text,
    [...text.matchAll(agentTagMatcher(agents))].flatMap(({ 0: mention, index }) => {
      const name = mention.slice(1).toLocaleLowerCase();
      const agent = agents.findLast((one) => one.name.toLocaleLowerCase() === name);
      return agent ? { start: index, end: index + mention.length, part: { kind: 'agent', text: mention, agent } } : [];
    }),
  );
};

const citationParts = (text: string, { citations }: References): readonly TextPart[] => {
  if (citations.length === 0) return plain(text);
  return cut(
    text,
    [...text.matchAll(/\[(\d+)\]/g)].flatMap(({ 0: mark, 1: number, index }) => {
      const citation = citations.findLast((one) => one.number === Number(number));
      return citation ? { start: index, end: index + mark.length, part: { kind: 'citation', text: mark, citation } } : [];
    }),
  );
};

type Pass = (text: string, references: References) => readonly TextPart[];
const markdownPasses: readonly Pass[] = [fileParts, mentionParts, citationParts];
const plainPasses: readonly Pass[] = [fileParts, linkParts, mentionParts, citationParts];

/** What plain words refer to. An earlier kind wins: no mention is found in the name of a file. */
export const textParts = (text: string, references: References, isMarkdown: boolean): readonly TextPart[] =>
  (isMarkdown ? markdownPasses : plainPasses).reduce<readonly TextPart[]>(
    (parts, pass) => parts.flatMap((part) => (part.kind === 'text' ? pass(part.text, references) : part)),
    plain(text),
  );

const referent = (part: TextPart): unknown => {
  if (part.kind === 'agent') return part.agent;
  if (part.kind === 'attachment') return part.attachment;
  if (part.kind === 'citation') return part.citation;
  return part.kind === 'link' ? part.url : part.kind === 'shared-file' && part.path;
};

/** The parts, with the earlier object in place of each that is the same, so that its chip can stay. */
export const keepTextParts = (earlier: readonly TextPart[] | undefined, parts: readonly TextPart[]): readonly TextPart[] =>
  parts.map((part, index) => {
    const before = earlier?.[index];
    const isSame = before?.kind === part.kind && before.text === part.text && referent(before) === referent(part);
    return isSame ? before : part;
  });
