/** The overlays around the main window share one page; its address names the surface that it draws. */
import '@tevu/ui/base.css';
import { type Component, lazy } from 'solid-js';
import { Dynamic, render } from 'solid-js/web';
import { syncAppearance } from './appearance.ts';
import { I18nProvider } from './i18n-context.tsx';
import { appPort } from './ports.ts';

const surfaces: Readonly<Record<string, () => Promise<{ default: Component }>>> = {};

const surface = surfaces[new URLSearchParams(location.search).get('surface') ?? ''];
syncAppearance(appPort());
if (surface) {
  render(
    () => (
      <I18nProvider port={appPort()}>
        <Dynamic component={lazy(surface)} />
      </I18nProvider>
    ),
    document.body,
  );
}
