import { catalogues } from './catalogues.ts';
import type { MessageKey } from './messages/en/index.ts';

const phrases = new Map<MessageKey, ReadonlySet<string>>();

/** What a key reads in each language, without the texts that hold a placeholder. */
const appPhrases = (key: MessageKey): ReadonlySet<string> => {
  let texts = phrases.get(key);
  if (!texts) {
    const messages = Object.values(catalogues).map((catalogue) => catalogue[key]);
    texts = new Set(messages.filter((message) => typeof message === 'string' && !message.includes('{')) as string[]);
    phrases.set(key, texts);
  }
  return texts;
};

/** Whether a stored text, such as an agent's name, is one that the application itself wrote in some language. */
export const matchesAppPhrase = (text: string, keys: readonly MessageKey[]): boolean =>
  keys.some((key) => appPhrases(key).has(text));
