import { describe, expect, it } from 'vitest';
import { loadLanguage } from './catalogues.ts';
import { enSource, type SourceKey } from './messages/en/source.ts';
import { isFixedSourceText, localizeSourceText, matchingSourceKeys } from './source-recognition.ts';
import { sourceText } from './source-text.ts';
import { userErrorDetails } from './user-error-text.ts';

await Promise.all((['de', 'ja'] as const).map(loadLanguage));

it('recognises every source text, filled in with anything', () => {
  const parameters = new Proxy({} as Record<string, string>, {
    get: (_, name) => (name === 'count' ? '7' : `{x} (.*)\n${String(name)}`),
    getOwnPropertyDescriptor: () => ({ configurable: true, enumerable: true }),
  });
  const missed = (Object.keys(enSource) as SourceKey[]).filter(
    (key) => !matchingSourceKeys(sourceText(key, parameters)).includes(key),
  );
  expect(missed).toEqual([]);
});

describe('a text that arrives in English', () => {
  const damaged = sourceText('error.storage.unreadableFile', { path: '/home/ada/tevu can.json' });

  it('reads in the language of the screen, with the values that it holds', () => {
    expect(localizeSourceText(damaged, 'de')).toBe('tevu kann /home/ada/tevu can.json nicht lesen. Die Datei ist beschädigt.');
    expect(localizeSourceText(sourceText('error.reference.copy'), 'ja')).toBe('エラーコードをコピー');
  });

  it.each(['', 'Hello', `${damaged} `, 'tevu cannot read', 'tevu cannot read {path}. The file'])(
    'stays as it is when it is free text: %j',
    (text) => {
      expect(localizeSourceText(text, 'de')).toBe(text);
      expect(matchingSourceKeys(text)).toEqual([]);
    },
  );

  it('counts as fixed only without a value from outside', () => {
    expect(isFixedSourceText(sourceText('error.storage.agentMissing'))).toBe(true);
    expect(isFixedSourceText(damaged)).toBe(false);
  });
});

it.each([
  ['its own text', new Error('The agent does not exist. ⟨http/404⟩'), 'Diesen Agenten gibt es nicht.', 'http/404'],
  ['what its kind says', new Error('ENOSPC: no space left, write /home/ada'), sourceText('error.kind.storage'), 'errno/ENOSPC'],
  ['the words of the screen', new Error('secret detail of a stranger'), 'Not saved.', null],
  ['the words of the screen', undefined, 'Not saved.', null],
])('a failure reads as %s', (_, error, message, reference) => {
  expect(userErrorDetails(error, 'Not saved.', 'de')).toEqual({ message, reference });
});
