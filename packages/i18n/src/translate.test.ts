import { expect, it } from 'vitest';
import { matchesAppPhrase } from './app-phrases.ts';
import { loadLanguage } from './catalogues.ts';
import { merge } from './define-messages.ts';
import { createFormat } from './format.ts';
import { appLanguageOption, formatLocale, resolveLocale } from './languages.ts';
import { createTranslate } from './translate.ts';
import { translateFor } from './translate-for.ts';

await Promise.all((['de'] as const).map(loadLanguage));

const source = merge([
  {
    greeting: 'Hello {name}',
    files: { one: '{count} file', other: '{count} files' },
    onlyEnglish: { one: '{count} day', other: '{count} days' },
  },
]);
const polish = merge([
  {
    greeting: 'Cześć {name}',
    files: { one: '{count} plik', few: '{count} pliki', many: '{count} plików', other: '{count} pliku' },
  },
]);
const t = createTranslate({ source, sourceLocale: 'en', translation: polish, locale: 'pl' });

it.each([
  ['greeting', { name: 'Ada' }, 'Cześć Ada'],
  ['greeting', { name: '$& {name}' }, 'Cześć $& {name}'],
  ['greeting', undefined, 'Cześć {name}'],
  ['greeting', {}, 'Cześć {name}'],
  ['files', { count: 1 }, '1 plik'],
  ['files', { count: 3 }, '3 pliki'],
  ['files', { count: 5 }, '5 plików'],
  ['files', { count: '2 000' }, '2 000 pliku'],
  // English words follow the English rules, whatever the language of the screen.
  ['onlyEnglish', { count: 2 }, '2 days'],
  ['missing.key', { count: 2 }, 'missing.key'],
  ['constructor', undefined, 'constructor'],
])('translates %s with %o', (key, parameters, text) => {
  expect(t(key, parameters)).toBe(text);
});

it('refuses an unknown key and an open placeholder at the type check', () => {
  const translate = translateFor('en');
  expect(translate('chat.row.label', { name: 'Ada', unused: 1 })).toBe('Message from Ada');
  // @ts-expect-error this text needs a name
  expect(translate('chat.row.label')).toContain('{name}');
  // @ts-expect-error a plural needs its count
  expect(translate('chat.steps.count', { total: 2 })).toContain('{count}');
  // @ts-expect-error no text has this key
  expect(translate('chat.row.lable')).toBe('chat.row.lable');
});

it('reads English where a language has no text', () => {
  expect(translateFor('de')('common.cancel')).toBe('Abbrechen');
  expect(translateFor('de')('chat.reply.back')).toBe(translateFor('en')('chat.reply.back'));
});

it('knows a phrase that the application wrote in another language', () => {
  expect(matchesAppPhrase('Assistant', ['agent.default.description', 'agent.default.name'])).toBe(true);
  expect(matchesAppPhrase('Assistant', ['agent.default.description'])).toBe(false);
});

it.each([
  ['system', 'de-AT', 'de', 'de-AT'],
  ['system', 'pt-PT', 'pt', 'pt-PT'],
  ['system', 'sv-SE', 'en', 'en-SE'],
  ['system', 'not a tag', 'en', 'en'],
  ['en', 'de-DE', 'en', 'en-DE'],
  ['pt', 'en', 'pt', 'pt-BR'],
] as const)('%s on a computer in %s reads %s and counts as %s', (language, system, locale, conventions) => {
  expect(resolveLocale(language, system)).toBe(locale);
  expect(formatLocale(language, system)).toBe(conventions);
});

it('shows a saved language that is no longer shipped as the choice of the system', () => {
  expect(appLanguageOption('pt').label).toBe('Português (Brasil)');
  expect(appLanguageOption('eo').id).toBe('system');
});

it.each([
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1024 ** 2 - 1, '1024 KB'],
  [1.5 * 1024 ** 2, '1,5 MB'],
  [2000 * 1024 ** 4, '2000,0 TB'],
])('writes %d bytes as %s', (bytes, text) => {
  expect(createFormat('en', 'en-DE').fileSize(bytes)).toBe(text);
});

it('takes words from the language and habits from the region', () => {
  const format = createFormat('en', 'en-DE');
  const time = Date.UTC(2025, 8, 3, 15, 4);
  expect(format.date(time, { dateStyle: 'medium', timeStyle: 'short', timeZone: 'UTC' })).toBe('3 Sept 2025, 15:04');
  expect(format.date(new Date('not a time'))).toBe('');
  expect([format.hour12, createFormat('en', 'en-US').hour12]).toEqual([false, true]);
  expect(format.number(1234.5)).toBe('1.234,5');
  expect(format.percent(0.25)).toBe('25\u00a0%');
  expect(format.compact(12_300)).toBe('12.3K');
  expect(createFormat('zh').list(['甲', '乙', '丙'])).toBe('甲、乙和丙');
});
