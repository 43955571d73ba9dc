/** The forms of a message that shows a count, by CLDR plural category. `other` serves every count without a form of its own. */
export type PluralForms = Readonly<Partial<Record<Intl.LDMLPluralRule, string>> & { other: string }>;

/** Texts may hold `{name}` placeholders. */
export type Message = string | PluralForms;

export type Catalogue = Readonly<Record<string, Message>>;

/**
 * The English messages of one area. Every key begins with the area's name, so a key tells where its text lives. The
 * texts stay part of the type: that is how a call that leaves a placeholder open fails the type check.
 */
export const defineMessages = <const Area extends string, const Messages extends Catalogue>(
  _area: Area,
  messages: Messages & Readonly<Record<Exclude<keyof Messages, `${Area}.${string}`>, never>>,
): Messages => messages;

/** One flat catalogue; a later area wins on a key that two hold. */
export const merge = (areas: readonly Catalogue[]): Catalogue => Object.assign(Object.create(null), ...areas);

/** One area in another language: any part of the English keys. What is missing reads English. */
export type TranslationOf<Area> = Readonly<Partial<Record<keyof Area, Message>>>;

type Intersection<Union> = (Union extends unknown ? (part: Union) => void : never) extends (part: infer All) => void
  ? All
  : never;
/** Every text of a list of areas, by its key. */
export type TextsOf<Areas extends readonly unknown[]> = Intersection<Areas[number]>;
