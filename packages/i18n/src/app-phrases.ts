/**
 * What the application itself wrote into records, in every language that has a text for it. The texts stand here once more, so
 * that nobody loads thirteen languages to recognise them; a test compares them with the catalogues.
 */
export const APP_PHRASES = {
  'agent.default.name': ['Assistant'],
  'agent.default.description': ['Helps with whatever you need.'],
} as const satisfies Readonly<Record<string, readonly string[]>>;

/** Whether a stored text, such as an agent's name, is one that the application itself wrote in some language. */
export const matchesAppPhrase = (text: string, keys: readonly (keyof typeof APP_PHRASES)[]): boolean =>
  keys.some((key) => (APP_PHRASES[key] as readonly string[]).includes(text));
