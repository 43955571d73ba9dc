import type { Catalogue, Message } from './define-messages.ts';
import type { MessageKey, Texts } from './messages/en/index.ts';
import type { SourceKey } from './messages/en/source.ts';

/** Values for the `{name}` placeholders of a text. `count` also chooses the plural form. */
export type Parameters = Readonly<Record<string, string | number>>;

type PlaceholderOf<Text> = Text extends `${string}{${infer Name}}${infer Rest}` ? Name | PlaceholderOf<Rest> : never;
type PlaceholdersOf<Text> = Text extends string ? PlaceholderOf<Text> : 'count' | PlaceholderOf<Text[keyof Text]>;
/** A key that is only known while the program runs may need any value, so the type check asks for none. */
type ParametersOf<Key extends MessageKey> = [SourceKey] extends [Key]
  ? [parameters?: Parameters]
  : [PlaceholdersOf<Texts[Key]>] extends [never]
    ? [parameters?: Parameters]
    : [parameters: Parameters & Readonly<Record<PlaceholdersOf<Texts[Key]>, string | number>>];

/** Gives the text of a key, with a value for each of its placeholders. */
export type Translate<Keys extends MessageKey> = <Key extends Keys>(key: Key, ...parameters: ParametersOf<Key>) => string;

interface Sources {
  readonly source: Catalogue;
  readonly sourceLocale: string;
  readonly translation?: Catalogue | undefined;
  readonly locale: string;
}

const rulesByLocale = new Map<string, Intl.PluralRules>();

/** The plural rules of a locale; a locale that the platform refuses follows the English ones. */
const intlRules = (locale: string): Intl.PluralRules => {
  let rules = rulesByLocale.get(locale);
  if (!rules) {
    try {
      rules = new Intl.PluralRules(locale);
    } catch {
      rules = new Intl.PluralRules('en');
    }
    rulesByLocale.set(locale, rules);
  }
  return rules;
};

const selectForm = (message: Message, count: string | number | undefined, locale: string): string => {
  if (typeof message === 'string') return message;
  const number = Number(count);
  const category = count === undefined || Number.isNaN(number) ? 'other' : intlRules(locale).select(number);
  return message[category] ?? message.other;
};

/** A placeholder whose value is missing stays as written, so that the gap shows. */
const interpolate = (text: string, parameters: Parameters): string =>
  text.replace(/\{(\w+)\}/g, (placeholder, name) => (Object.hasOwn(parameters, name) ? String(parameters[name]) : placeholder));

/** Looks a key up in the translation, then in the source; a key that neither holds reads as itself. */
export const createTranslate =
  ({ source, sourceLocale, translation, locale }: Sources) =>
  (key: string, parameters?: Parameters): string => {
    const translated = translation?.[key];
    const message = translated ?? source[key];
    if (message === undefined) return key;
    const text = selectForm(message, parameters?.count, translated === undefined ? sourceLocale : locale);
    return parameters ? interpolate(text, parameters) : text;
  };
