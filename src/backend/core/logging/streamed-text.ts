import { markRegisteredSecrets, possibleSecretStart } from './registered-secrets.ts';

export interface StreamedText {
  readonly shown: string;
  /** May be the beginning of a secret: it goes in front of the next piece. */
  readonly held: string;
}

/** What can be shown of a text that still grows, without the registered secrets. */
export const maskStreamedText = (text: string): StreamedText => {
  const end = possibleSecretStart(text);
  return { shown: markRegisteredSecrets(text.slice(0, end)), held: text.slice(end) };
};
