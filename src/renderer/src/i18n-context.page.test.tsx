import type { AppLanguage } from '@tevu/i18n/languages';
import { currentText, TextProvider, useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider, type I18nValue, type LanguagePort, useI18n } from './i18n-context.tsx';

type Preference = Awaited<ReturnType<LanguagePort['getAppLanguagePreference']>>;

const settled = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** A main process that answers a change when the test says so. */
const makePort = (saved: AppLanguage) => {
  const listeners = new Set<(preference: Preference) => void>();
  const saves: PromiseWithResolvers<Preference>[] = [];
  const port: LanguagePort = {
    getAppLanguagePreference: async () => ({ language: saved }),
    setAppLanguagePreference: () => {
      const answer = Promise.withResolvers<Preference>();
      saves.push(answer);
      return answer.promise;
    },
    onAppLanguagePreference: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const tell = (language: AppLanguage): void => {
    for (const listener of listeners) listener({ language });
  };
  return { port, saves, tell, listeners };
};

let dispose = (): void => {};
afterEach(() => dispose());

const show = (port: LanguagePort): I18nValue => {
  let value!: I18nValue;
  const Screen = () => {
    value = useI18n();
    const { t, format } = useText();
    return (
      <p>
        {t('common.cancel')} {format.number(1234.5)}
      </p>
    );
  };
  const host = document.createElement('main');
  document.body.replaceChildren(host);
  dispose = render(
    () => (
      <I18nProvider port={port}>
        <Screen />
      </I18nProvider>
    ),
    host,
  );
  return value;
};
const shown = (): string => `${document.documentElement.lang}: ${document.querySelector('p')?.textContent}`;

it('draws at once, then follows the saved language of every window', async () => {
  const { port, tell, listeners } = makePort('fr');
  show(port);
  expect(shown()).toBe('en: Cancel 1,234.5');
  await expect.poll(shown).toBe('fr: Annuler 1 234,5'.replace('1 ', '1\u202f'));
  tell('ja');
  await expect.poll(shown).toBe('ja: キャンセル 1,234.5');
  expect(currentText().t('common.save')).toBe('保存');
  dispose();
  expect(listeners.size).toBe(0);
  expect(currentText().t('common.save')).toBe('Save');
});

it('keeps the latest choice on screen, and turns back to what was saved when it is refused', async () => {
  const { port, saves, tell } = makePort('system');
  const i18n = show(port);
  await settled();
  i18n.changeLanguage('de');
  i18n.changeLanguage('nl');
  expect(i18n.language()).toBe('nl');
  saves[0]?.resolve({ language: 'de' });
  await settled();
  tell('de');
  expect(i18n.language()).toBe('nl');
  saves[1]?.reject(new Error('refused'));
  await settled();
  expect(i18n.language()).toBe('de');
  tell('ko');
  await expect.poll(i18n.locale).toBe('ko');
});

it('previews another language in a part of the screen', async () => {
  const host = document.createElement('main');
  document.body.replaceChildren(host);
  const Word = () => <b>{useText().t('common.cancel')}</b>;
  const [previews, setPreviews] = createSignal(true);
  dispose = render(
    () => (
      <TextProvider locale="es">
        <Word />
        <Show when={previews()}>
          <TextProvider locale="it">
            <Word />
          </TextProvider>
        </Show>
      </TextProvider>
    ),
    host,
  );
  await expect.poll(() => host.textContent).toBe('CancelarAnnulla');
  expect(currentText().locale()).toBe('it');
  setPreviews(false);
  expect(currentText().locale()).toBe('es');
});
