/**
 * Recognises English source texts that arrive filled in, as plain text. They may come from a stranger's application, so a
 * template is matched without backtracking: the work grows with the length of the text and with nothing else.
 */
import type { Locale } from '@tevu/contracts/app-language';
import { enSource, type SourceKey } from './messages/en/source.ts';
import type { Parameters } from './translate.ts';
import { translateFor } from './translate-for.ts';

const LONGEST_TEXT = 20_000;

interface Template {
  readonly key: SourceKey;
  readonly literals: readonly string[];
  readonly names: readonly string[];
  /** What the chosen plural form says without a placeholder. */
  readonly given: Parameters;
}

const templates: Template[] = [];
const fixedTexts = new Map<string, SourceKey[]>();

const add = (key: SourceKey, text: string, given: Parameters): void => {
  const literals = text.split(/\{\w+\}/);
  if (literals.length === 1) fixedTexts.set(text, [...(fixedTexts.get(text) ?? []), key]);
  // A template without a word of its own, such as "{name}: {reason}", would claim any text.
  else if (/\p{L}/u.test(literals.join(''))) {
    templates.push({ key, literals, names: Array.from(text.matchAll(/\{(\w+)\}/g), ([, name]) => name!), given });
  }
};
for (const key of Object.keys(enSource) as SourceKey[]) {
  const message = enSource[key]!;
  if (typeof message === 'string') add(key, message, {});
  else for (const [form, text] of Object.entries(message)) add(key, text, form === 'one' ? { count: 1 } : {});
}
const literalLength = ({ literals }: Template): number => literals.join('').length;
templates.sort((one, other) => literalLength(other) - literalLength(one));

/** The values that stood in for the placeholders, or null. Each literal part is taken where it is first met. */
const capture = ({ literals, names, given }: Template, text: string): Parameters | null => {
  const first = literals[0]!;
  const last = literals.at(-1)!;
  const end = text.length - last.length;
  if (end < first.length || !text.startsWith(first) || !text.endsWith(last)) return null;
  const parameters: Record<string, string | number> = { ...given };
  let start = first.length;
  for (const [index, name] of names.entries()) {
    const literal = literals[index + 1]!;
    const stop = index === names.length - 1 ? end : text.indexOf(literal, start);
    if (stop < start || stop > end) return null;
    parameters[name] = text.slice(start, stop);
    start = stop + literal.length;
  }
  return parameters;
};

/** The keys whose English text is the whole given text, the most specific first. */
export const matchingSourceKeys = (text: string): SourceKey[] => {
  if (text.length > LONGEST_TEXT) return [];
  const filled = templates.filter((template) => capture(template, text)).map(({ key }) => key);
  return [...(fixedTexts.get(text) ?? []), ...filled];
};

/** Whether a text is one of the application's own without any value filled in: it holds nothing from outside. */
export const isFixedSourceText = (text: string): boolean => fixedTexts.has(text);

/** A text that arrived in English, in the given language; a text that is none of the application's own stays as it is. */
export const localizeSourceText = (text: string, locale: Locale): string => {
  if (locale === 'en' || text.length > LONGEST_TEXT) return text;
  const fixed = fixedTexts.get(text)?.[0];
  if (fixed) return translateFor(locale)(fixed);
  for (const template of templates) {
    const parameters = capture(template, text);
    if (parameters) return translateFor(locale)(template.key, parameters);
  }
  return text;
};
