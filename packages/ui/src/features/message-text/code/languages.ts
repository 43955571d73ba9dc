import type { TextValue } from '../../../text.tsx';
import { isFileReference } from '../files/file-references.ts';

/** As people write them, under every name that fences use. */
const labels: ReadonlyMap<string, string> = new Map(
  (
    'TypeScript:typescript ts mts cts|TSX:tsx|JavaScript:javascript js mjs cjs node|JSX:jsx|Python:python py python3|Ruby:ruby rb|' +
    'PHP:php|Go:go golang|Rust:rust rs|C:c h|C++:cpp c++ cc hpp|C#:csharp cs c#|Java:java|Kotlin:kotlin kt kts|Swift:swift|' +
    'Objective-C:objectivec objc|Scala:scala|Haskell:haskell hs|Elixir:elixir ex|Erlang:erlang|Clojure:clojure clj|Lua:lua|' +
    'Perl:perl pl|R:r|Julia:julia|Dart:dart|Shell:bash sh shell zsh fish console shellsession|PowerShell:powershell ps1 pwsh|' +
    'Batch:bat batch cmd|HTML:html htm xhtml|XML:xml svg|CSS:css|SCSS:scss|Sass:sass|Less:less|Vue:vue|Svelte:svelte|JSON:json jsonc json5|' +
    'JSON Lines:jsonl|YAML:yaml yml|TOML:toml|INI:ini conf|Markdown:markdown md|SQL:sql|GraphQL:graphql gql|Dockerfile:dockerfile docker|' +
    'Makefile:makefile make|Diff:diff patch|LaTeX:latex tex|Mermaid:mermaid mmd|CSV:csv|Solidity:solidity sol|Zig:zig|Nix:nix|' +
    'Terraform:terraform tf hcl|Protocol Buffers:proto protobuf|Assembly:asm x86asm|Regex:regex regexp'
  )
    .split('|')
    .flatMap((entry) => {
      const [label = '', names = ''] = entry.split(':');
      return names.split(' ').map((name) => [name, label] as const);
    }),
);
const plainNames = new Set(['', 'text', 'txt', 'plain', 'plaintext']);

/** Names that the highlighter knows under another one. */
const highlighted: Readonly<Record<string, string>> = {
  jsonc: 'json',
  json5: 'json',
  jsonl: 'json',
  toml: 'ini',
  vue: 'xml',
  svelte: 'xml',
  cmd: 'dos',
  batch: 'dos',
  node: 'javascript',
  python3: 'python',
  fish: 'bash',
  sol: 'solidity',
  tf: 'ini',
  hcl: 'ini',
  regexp: 'plaintext',
};
export const highlighterLanguage = (language: string): string => {
  const name = language.trim().toLowerCase();
  return highlighted[name] ?? name;
};

export const codeLanguageLabel = (language: string, { t }: TextValue): string => {
  const name = language.trim().toLowerCase();
  return plainNames.has(name) ? t('chat.code.plainText') : (labels.get(name) ?? name.toUpperCase());
};

export interface CodeInfo {
  readonly language: string;
  readonly fileName?: string;
}

const named = /(?:title|file|filename)=(?:"([^"]*)"|(\S+))/i;

/** What stands behind a fence: "ts", "ts src/app.ts", "ts:src/app.ts", "ts title=app.ts", or just "src/app.ts". */
export const codeInfo = (info: string): CodeInfo => {
  const [first = '', ...others] = info.trim().split(/\s+/);
  const [language = '', ...behindColon] = first.split(':');
  const [, quoted, bare] = named.exec(info) ?? [];
  const isBareFile = labels.get(first.toLowerCase()) === undefined && isFileReference(first) && first.includes('.');
  if (isBareFile) return { language: first.slice(first.lastIndexOf('.') + 1), fileName: first };
  const fileName = quoted ?? bare ?? (behindColon.join(':') || others.find(isFileReference));
  return fileName ? { language, fileName } : { language };
};
