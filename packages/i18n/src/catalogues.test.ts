/*
 * Holds the message catalogues to their rules: first English, area by area, then every locale
 * against English. The areas come from a listing of the English folder, so a new file is checked
 * without being named here. The languages load between the tests, before the parts that read them
 * through `loadedCatalogue`.
 */
import { readdirSync } from 'node:fs';
import { LOCALES } from '@tevu/contracts/app-language';
import { describe, expect, it } from 'vitest';
import { APP_PHRASES } from './app-phrases.ts';
import { loadedCatalogue, loadLanguage } from './catalogues.ts';
import type { Catalogue, Message } from './define-messages.ts';
import { en } from './messages/en/index.ts';
import { enSource } from './messages/en/source.ts';

const english = new URL('./messages/en/', import.meta.url);
/**
 * A recursive listing names folders as well, and `error` is one that cannot be imported as an
 * area. Backslashes become slashes so that paths look alike on every system.
 */
const areas = readdirSync(english, { recursive: true, encoding: 'utf8' })
  .map((path) => path.replaceAll('\\', '/').replace(/\.ts$/, ''))
  .filter((path) => path !== 'index' && path !== 'source' && path !== 'error' && path !== 'status');

const texts = (message: Message): string[] => (typeof message === 'string' ? [message] : Object.values(message));
const placeholders = (message: Message): Set<string> =>
  new Set(texts(message).flatMap((text) => Array.from(text.matchAll(/\{(\w+)\}/g), ([, name]) => name!)));

it('holds every area, and every key under the name of its area', async () => {
  const messages = await Promise.all(
    areas.map(async (path) => {
      const area: Catalogue = (await import(new URL(`${path}.ts`, english).href)).default;
      // The path `error/app` gives the prefix `error.app.`; the final dot keeps a key such as
      // `error.apple` from passing.
      const prefix = `${path.replace('/', '.')}.`;
      expect(Object.keys(area).filter((key) => !key.startsWith(prefix))).toEqual([]);
      expect(Object.keys(area).filter((key) => !(key in en))).toEqual([]);
      return Object.keys(area);
    }),
  );
  // A key held by two areas counts twice on the left but once in `en`, so the sums differ.
  expect(messages.flat().length).toBe(Object.keys(en).length);
  expect(Object.keys(enSource).filter((key) => !/^(error|status)\./.test(key))).toEqual(['space.defaultName']);
});

it('writes English as the house does', () => {
  // Refuses blank texts, three dots in place of "…", a capital in "tevu", straight apostrophes
  // within words and double spaces.
  const faults = Object.entries(en).filter(([, message]) =>
    texts(message).some((text) => !text.trim() || /\.\.\.|Tevu|\w'\w| {2}/.test(text)),
  );
  expect(faults).toEqual([]);
});

// Has to finish before `describe.each`, whose callback reads the catalogue while tests are still
// being collected.
await Promise.all(LOCALES.map(loadLanguage));

it('recognises what the application wrote in any language', () => {
  for (const [key, phrases] of Object.entries(APP_PHRASES)) {
    const texts = LOCALES.flatMap((locale) => loadedCatalogue(locale)?.[key] ?? []);
    expect(new Set(texts)).toEqual(new Set(phrases));
  }
});

describe.each(LOCALES)('%s', (locale) => {
  const catalogue = loadedCatalogue(locale)!;

  it('translates keys that English has, with placeholders that English fills', () => {
    const faults = Object.entries(catalogue).filter(([key, message]) => {
      const filled = key in en ? placeholders(en[key]!) : null;
      // A missing key is fine, but one that English lacks is a fault even without placeholders,
      // hence the second condition.
      return [...placeholders(message)].some((name) => !filled?.has(name)) || !filled;
    });
    expect(faults).toEqual([]);
  });

  it('gives a plural every form of the language', () => {
    const rules = new Intl.PluralRules(locale);
    // The counts 0 to 199 show which forms are needed; a form used only for fractions or larger
    // numbers is not demanded.
    const forms = new Set(Array.from({ length: 200 }, (_, count) => rules.select(count)));
    const faults = Object.entries(catalogue).filter(
      ([, message]) => typeof message !== 'string' && [...forms].some((form) => !message[form]),
    );
    expect(faults).toEqual([]);
  });
});
