/** Words that end the name of a credential, in any of the ways to write several words as one: apiKey, API_KEY, api-key. */
export const CREDENTIAL_WORDS: string = [
  'token',
  'secret',
  'passw(?:or)?d',
  'passphrase',
  'passcode',
  'credential',
  '(?:api|access|secret|private|account|auth|signing|encryption|master|license|subscription)[_-]?key',
  'secret[_-]?key[_-]?base',
  'db[_-]pass',
  'pgpass',
  '_auth',
].join('|');

const SECRET_NAME = new RegExp(`(?:${CREDENTIAL_WORDS}|passwords|secrets|credentials|api[_-]?keys|authorization|cookies?)$`, 'i');
/** Whether the value under a key or variable of this name is a secret. "tokens" is a count. */
export const isSecretName = (name: string): boolean => SECRET_NAME.test(name);

const LABEL_WORD = new RegExp(`^(?:[\\w-]*(?:${CREDENTIAL_WORDS})|authorization|bearer|(?:set-)?cookie)$`, 'i');
/** Whether a text rule finds the secret beside this word by the word. */
export const isLabelWord = (token: string): boolean => LABEL_WORD.test(token);
