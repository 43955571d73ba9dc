/**
 * Inline markers of drafts and messages: "@[name](kind:id)". They name a file, an agent, a skill, an MCP server, a friend or a
 * quoted passage. Names and ids that hold brackets or line breaks are written encoded: "@[name](kind+uri:id)".
 */

export const CHAT_TAG_KINDS = ['agent', 'skill', 'mcp', 'quote', 'friend'] as const;
export type ChatTagKind = (typeof CHAT_TAG_KINDS)[number];
type MarkerKind = ChatTagKind | 'attachment';

interface Marker<Kind extends MarkerKind> {
  readonly kind: Kind;
  readonly id: string;
  readonly name: string;
  /** Of the whole marker in the text, the end exclusive. */
  readonly start: number;
  readonly end: number;
}
export interface ChatTagReference extends Marker<ChatTagKind> {}
export interface AttachmentReference extends Marker<'attachment'> {}
export type InlineMarker = ChatTagReference | AttachmentReference;

const PLAIN_NAME = String.raw`[^[\]\r\n]*`;
const PLAIN_ID = String.raw`[^()\r\n]*`;
const MARKER = new RegExp(
  String.raw`@\[(${PLAIN_NAME})\]\((attachment|${CHAT_TAG_KINDS.join('|')})(\+uri)?:(${PLAIN_ID})\)`,
  'g',
);
const MARKER_HERE = new RegExp(MARKER.source, 'y');
const IS_PLAIN_NAME = new RegExp(`^${PLAIN_NAME}$`);
const IS_PLAIN_ID = new RegExp(`^${PLAIN_ID}$`);

/** What does not decode stays as it is written. */
const decoded = (value: string): string => {
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
};
const encoded = (value: string): string => encodeURIComponent(value.toWellFormed()).replaceAll('(', '%28').replaceAll(')', '%29');

const serialized = (kind: MarkerKind, name: string, id: string): string =>
  IS_PLAIN_NAME.test(name) && IS_PLAIN_ID.test(id)
    ? `@[${name}](${kind}:${id})`
    : `@[${encoded(name)}](${kind}+uri:${encoded(id)})`;
export const serializeChatTagReference = (kind: ChatTagKind, name: string, id: string): string => serialized(kind, name, id);
export const serializeAttachmentReference = (name: string, attachmentId: string): string =>
  serialized('attachment', name, attachmentId);

const markers = function* (text: string): Generator<Marker<MarkerKind>> {
  for (const match of text.matchAll(MARKER)) {
    const [whole, name = '', kind, isEncoded, id = ''] = match;
    const read = isEncoded === undefined ? (value: string) => value : decoded;
    yield { kind: kind as MarkerKind, id: read(id), name: read(name), start: match.index, end: match.index + whole.length };
  }
};
const isAttachmentReference = (marker: Marker<MarkerKind>): marker is AttachmentReference => marker.kind === 'attachment';
const isChatTagReference = (marker: Marker<MarkerKind>): marker is ChatTagReference => marker.kind !== 'attachment';

/** The length of the marker that begins at a place of the text; 0 when none does. */
export const markerLength = (text: string, start = 0): number => {
  MARKER_HERE.lastIndex = start;
  return MARKER_HERE.exec(text)?.[0].length ?? 0;
};

/** All markers of a text, in its order. */
export const inlineMarkers = (text: string): InlineMarker[] => [...markers(text)] as InlineMarker[];
export const chatTagReferences = (text: string): ChatTagReference[] => [...markers(text)].filter(isChatTagReference);
export const attachmentReferences = (text: string): AttachmentReference[] => [...markers(text)].filter(isAttachmentReference);
export const attachmentReferenceIds = (text: string): Set<string> => new Set(attachmentReferences(text).map(({ id }) => id));

const replaced = <Found extends Marker<MarkerKind>>(
  text: string,
  found: readonly Found[],
  replacement: (marker: Found) => string,
): string => {
  let result = '';
  let copied = 0;
  for (const marker of found) {
    result += text.slice(copied, marker.start) + replacement(marker);
    copied = marker.end;
  }
  return result + text.slice(copied);
};

/** Gives each file reference another name and id; null leaves its plain name. */
export const rewriteAttachmentReferences = (
  text: string,
  resolve: (reference: AttachmentReference) => { readonly name: string; readonly attachmentId: string } | null,
): string =>
  replaced(text, attachmentReferences(text), (reference) => {
    const target = resolve(reference);
    return target === null ? reference.name : serializeAttachmentReference(target.name, target.attachmentId);
  });

/** Each file reference becomes the file's name: the one that the resolver knows, else its own. */
export const expandAttachmentReferences = (
  text: string,
  nameOf: (attachmentId: string) => string | undefined = () => undefined,
) => replaced(text, attachmentReferences(text), ({ id, name }) => nameOf(id) ?? name);

interface QuotedLines {
  readonly start: number;
  readonly end: number;
}
/** The place of a quoted passage of a file. */
export type FileQuoteTarget =
  | { readonly source: 'workspace' | 'shared'; readonly path: string; readonly lines?: QuotedLines }
  | { readonly source: 'attachment'; readonly attachmentId: string; readonly name: string; readonly lines?: QuotedLines };

const FILE_QUOTE_ID = /^(workspace|shared|attachment)-file:(.+?)(?:#L(\d{1,9})(?:-(\d{1,9}))?)?$/s;
const linesOf = (first: string | undefined, last: string | undefined): { lines?: QuotedLines } => {
  const start = Number(first ?? 0);
  return start < 1 ? {} : { lines: { start, end: Math.max(start, Number(last ?? start)) } };
};

/** Null for the id of a quoted message. */
export const fileQuoteTarget = (id: string): FileQuoteTarget | null => {
  const [, source, file = '', first, last] = FILE_QUOTE_ID.exec(id) ?? [];
  if (source === undefined) return null;
  const lines = linesOf(first, last);
  if (source !== 'attachment') return { source: source === 'shared' ? 'shared' : 'workspace', path: file, ...lines };
  const slash = file.indexOf('/');
  if (slash <= 0 || slash === file.length - 1) return null;
  return { source: 'attachment', attachmentId: file.slice(0, slash), name: file.slice(slash + 1), ...lines };
};

/** The other way round: the id under which a passage of a file is quoted. */
export const fileQuoteId = (target: FileQuoteTarget): string => {
  const file = target.source === 'attachment' ? `${target.attachmentId}/${target.name}` : target.path;
  const { lines } = target;
  const place = lines === undefined ? '' : `#L${lines.start}${lines.end > lines.start ? `-${lines.end}` : ''}`;
  return `${target.source}-file:${file}${place}`;
};

const SOURCE_WORDS = { attachment: 'the attached file ', shared: 'the shared file ', workspace: '' } as const;
export const fileQuoteHeading = (target: FileQuoteTarget): string => {
  const name = target.source === 'attachment' ? target.name : target.path;
  const shown = name.includes('`') ? name : `\`${name}\``;
  const { lines } = target;
  const place =
    lines === undefined ? '' : lines.end === lines.start ? `, line ${lines.start}` : `, lines ${lines.start}-${lines.end}`;
  return `From ${SOURCE_WORDS[target.source]}${shown}${place}:`;
};

/** The words that stand for a tag where it cannot be drawn. */
const expandedChatTag = (kind: ChatTagKind, name: string): string => {
  if (kind === 'skill') return `${name} (skill)`;
  return kind === 'mcp' ? `${name} (MCP server)` : `@${name}`;
};

const blockQuote = (passage: string, heading: string | null): string => {
  const lines = passage.split(/\r?\n/).map((line) => (line.trim() === '' ? '>' : `> ${line}`));
  return (heading === null ? lines : [heading, ...lines]).join('\n');
};

export interface ExpandOptions {
  /** Names the file of a quoted passage above it. */
  readonly fileHeadings?: boolean;
}

/** Turns chat tags into words, and quotes into block quotes on lines of their own. */
export const expandChatTagReferences = (
  text: string,
  resolveName: (reference: ChatTagReference) => string | undefined = () => undefined,
  { fileHeadings = false }: ExpandOptions = {},
): string => {
  const firstWord = text.length - text.trimStart().length;
  const lastWord = text.trimEnd().length;
  let quoteEnd: number | null = null;

  const breakBefore = (start: number): string => {
    if (start <= firstWord || text.slice(start - 2, start) === '\n\n') return '';
    if (quoteEnd !== null && /^[ \t]*$/.test(text.slice(quoteEnd, start))) return '';
    return text[start - 1] === '\n' ? '\n' : '\n\n';
  };
  const breakAfter = (end: number): string => {
    if (end >= lastWord || text.slice(end, end + 2) === '\n\n') return '';
    return text[end] === '\n' ? '\n' : '\n\n';
  };

  return replaced(text, chatTagReferences(text), (reference) => {
    const { kind, id, name, start, end } = reference;
    const resolved = resolveName(reference);
    if (kind !== 'quote') return expandedChatTag(kind, resolved ?? name);
    if (resolved !== undefined) return resolved;
    const target = fileHeadings ? fileQuoteTarget(id) : null;
    const quote = breakBefore(start) + blockQuote(name, target && fileQuoteHeading(target)) + breakAfter(end);
    quoteEnd = end;
    return quote;
  });
};
