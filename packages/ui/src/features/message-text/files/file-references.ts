/** Files as texts name them: whether words are a file, and how its kind is marked. Only the name decides, never a look at the disk. */

export type FileReferenceTone = 'source' | 'script' | 'markup' | 'style' | 'data' | 'document' | 'media' | 'default';

const extensions = (list: string): ReadonlySet<string> => new Set(list.split(' '));

const referenced = extensions(
  '7z avif bash bz2 c conf cpp cs css csv doc docx eml env fish gif go gz h heic hpp htm html ini java jpeg jpg js jsx json ' +
    'jsonl key kt kts log markdown md numbers odp ods odt pages pdf php png ppt pptx ps1 py rar rb rs rtf scala sh sql svg ' +
    'swift tar tgz toml ts tsx txt webp xls xlsx xml xz yaml yml zip zsh',
);
const namesWithoutExtension: ReadonlySet<string> = new Set(['dockerfile', 'makefile', '.gitignore']);

const tones: readonly (readonly [FileReferenceTone, ReadonlySet<string>])[] = [
  ['source', extensions('ts tsx mts cts c h cpp hpp cs java kt kts swift go rs scala')],
  ['script', extensions('js jsx mjs cjs py rb php sh bash zsh fish ps1 bat lua pl r')],
  ['markup', extensions('html htm xml svg vue svelte')],
  ['style', extensions('css scss less')],
  ['data', extensions('json jsonl csv tsv sql yaml yml toml xls xlsx ods numbers')],
  ['document', extensions('pdf doc docx odt rtf pages ppt pptx odp key eml')],
  ['media', extensions('png jpg jpeg gif webp avif heic mp3 m4a wav aac ogg oga opus flac mov mp4 webm')],
];

const badges: ReadonlyMap<string, string> = new Map(
  (
    'ts:TS tsx:TSX js:JS jsx:JSX mjs:JS cjs:JS py:PY rb:RB php:PHP go:GO rs:RS c:C h:H cpp:C++ hpp:H++ cs:C# java:JV kt:KT ' +
    'kts:KT swift:SW scala:SC sh:SH bash:SH zsh:SH fish:SH ps1:PS html:<> htm:<> xml:<> css:CSS scss:CSS json:{} jsonl:{} ' +
    'sql:SQL yaml:YML yml:YML toml:TML md:MD markdown:MD pdf:PDF'
  )
    .split(' ')
    .map((entry) => entry.split(':') as [string, string]),
);

/** ":12", ":12:3", "#L3", "#L3C1-L9" behind a file name. */
const lineSuffix = /(?::(\d+)(?::\d+)?|#L(\d+)(?:C\d+)?(?:-L?(\d+)(?:C\d+)?)?)$/;

export interface NamedLines {
  readonly first: number;
  readonly last: number;
}

/** The lines that a reference names, counted from 1. */
export const fileReferenceLines = (path: string): NamedLines | undefined => {
  const [, behindColon, first = behindColon, last = first] = lineSuffix.exec(path) ?? [];
  const start = Number(first ?? 0);
  return start < 1 ? undefined : { first: start, last: Math.max(start, Number(last)) };
};

/** The reference without its lines. */
export const withoutLines = (path: string): string => path.replace(lineSuffix, '');

/** The part after the last separator. */
export const fileReferenceName = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

const extensionOf = (name: string): string => {
  const plain = withoutLines(name);
  const dot = plain.lastIndexOf('.');
  return dot < 0 ? '' : plain.slice(dot + 1).toLowerCase();
};

export const isFileReference = (text: string): boolean => {
  if (text === '' || /[\0\r\n]|[/\\]$/.test(text)) return false;
  const name = fileReferenceName(text);
  return namesWithoutExtension.has(name.toLowerCase()) || referenced.has(extensionOf(name));
};

export const fileReferenceTone = (name: string): FileReferenceTone => {
  const extension = extensionOf(name);
  return tones.find(([, known]) => known.has(extension))?.[0] ?? 'default';
};

/** A few letters that stand for the kind of file. */
export const fileReferenceBadge = (name: string): string | undefined => badges.get(extensionOf(name));
