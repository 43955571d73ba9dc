/*
 * Draws the tabs of one kind of settings: the list of sections, the title with its crumb, and the
 * panel of the active tab. The choice lives here, set by a press, by a tab through `openTab`, or
 * by the opener through its prop. Tabs reach the screen through the context: they set the crumb,
 * and take the footer and the mount for select lists from it.
 */
import { Button } from '@tevu/ui/button.tsx';
import { SettingsDialogShell } from '@tevu/ui/features/settings/settings-dialog-shell.tsx';
import { ChevronRightIcon } from '@tevu/ui/icon.tsx';
import { followTabKeys } from '@tevu/ui/tab-keys.ts';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, For, type JSX, on, Show } from 'solid-js';
import { ZoneBoundary } from '../../../zone-boundary.tsx';
import { useLayout } from '../../workspace/layout-context.tsx';
import { OpenColumnButton } from '../../workspace/pages/desk-page.tsx';
import { type SettingsKind, useWindowPage } from '../../workspace/window-page-context.tsx';
import { useShownTabs } from '../tabs/shown-tabs.ts';
import { type SettingsCrumb, SettingsScreenProvider, type SettingsScreenState } from './settings-screen-context.ts';
import './settings-screen.css';

interface SettingsScreenProps {
  readonly kind: SettingsKind;
  readonly class: string;
  readonly serverId?: string | undefined;
  /** The tab that the opener asked for. */
  readonly openTab: string | null;
  readonly restoreFocusTarget: HTMLElement | null;
  /** What concerns all tabs, above the one that shows. */
  readonly notice?: JSX.Element;
}

/** The tabs of one kind, drawn into the settings page. */
export const SettingsScreen = (props: SettingsScreenProps) => {
  const { t } = useText();
  const { settingsPlacement } = useWindowPage();
  const { setDrawerOpen } = useLayout();
  // Read once, so a screen keeps the kind that it was made with.
  const tabs = useShownTabs(props.kind);
  // May be null or name a tab that is not shown; `activeId` then falls back to the first shown
  // tab, and is undefined when there are none.
  const [chosen, setChosen] = createSignal<string | null>(null);
  const [crumb, setCrumb] = createSignal<SettingsCrumb | null>(null);
  // This and the footer are signals because their elements arrive during drawing, and what waits
  // for them must then follow.
  const [selectMount, setSelectMount] = createSignal<HTMLElement>();
  const [footer, setFooter] = createSignal<HTMLElement>();

  /** By its id: what a tab says about itself may change while it shows. */
  const activeId = createMemo(() => (tabs().find(({ id }) => id === chosen()) ?? tabs()[0])?.id);
  const active = () => tabs().find(({ id }) => id === activeId());
  // Pressing the active tab again leads back from a page under it, since its panel is not made
  // anew. Another tab needs no `back`: the old panel goes away, and only the crumb has to be
  // cleared.
  const open = (id: string): void => {
    if (id === activeId()) crumb()?.back();
    setCrumb(null);
    setChosen(id);
  };
  // `on` tracks the prop alone. Were the reads of `activeId` and `crumb` inside `open` tracked
  // too, setting a crumb would run this again and close the page just opened. Null leaves the
  // choice as it is.
  createEffect(
    on(
      () => props.openTab,
      (id) => id !== null && open(id),
    ),
  );

  const state: SettingsScreenState = {
    kind: props.kind,
    // Read through a function, so that tabs follow a change of server; undefined becomes the null
    // that stands for the person's own settings.
    serverId: () => props.serverId ?? null,
    selectMount,
    setCrumb,
    footer,
    openTab: open,
  };
  // Only the active tab is a stop for the Tab key, the others have -1 and are left to
  // `followTabKeys`. The id of each button must match the `aria-labelledby` of its panel below.
  const sidebar = () => (
    <div
      class="settings-modal-nav"
      role="tablist"
      aria-orientation="vertical"
      aria-label={t('settings.sections.label')}
      onKeyDown={(event) => followTabKeys(event, 'vertical')}
    >
      <For each={tabs()}>
        {(tab) => (
          <button
            type="button"
            role="tab"
            id={`settings-tab-${props.kind}-${tab.id}`}
            class="settings-modal-nav-item"
            value={tab.id}
            data-sound-select=""
            aria-selected={tab.id === activeId()}
            aria-current={tab.id === activeId() ? 'page' : undefined}
            tabIndex={tab.id === activeId() ? 0 : -1}
            onClick={() => {
              open(tab.id);
              setDrawerOpen(false);
            }}
          >
            <tab.icon />
            <span>{t(tab.title)}</span>
          </button>
        )}
      </For>
    </div>
  );
  // With a crumb, the tab's title turns into a button that goes back. It calls only `back`, so the
  // tab itself must set the crumb to null there, or the title would keep the part.
  const title = () => (
    <Show when={crumb()} fallback={active() && t(active()!.title)}>
      {(page) => (
        <>
          <Button variant="ghost" class="settings-modal-crumb-parent" onClick={() => page().back()}>
            {t(active()!.title)}
          </Button>
          <ChevronRightIcon class="settings-modal-crumb-separator" />
          {page().title}
        </>
      )}
    </Show>
  );

  // The content key changes with the server, the tab or the crumb: tab `a` of the person gives
  // `:a:`, and the same tab of server `s` gives `s:a:`. The panel is keyed by the tab's id alone,
  // so a change of server does not by itself make it anew.
  return (
    <SettingsScreenProvider value={state}>
      <SettingsDialogShell
        class={props.class}
        page={settingsPlacement(props.kind)}
        open
        title={title()}
        description={crumb() === null && active()?.description ? t(active()!.description!) : undefined}
        contentKey={`${props.serverId ?? ''}:${activeId() ?? ''}:${crumb()?.title ?? ''}`}
        restoreFocusTarget={props.restoreFocusTarget}
        onContentElement={setSelectMount}
        sidebar={sidebar()}
        leading={<OpenColumnButton />}
        footer={<div ref={setFooter} />}
      >
        {props.notice}
        <Show when={activeId()} keyed>
          {(id) => {
            // The id comes from this same list, so the tab is found. `Show` does not track this
            // function, so a tab that changes its title or description under the same id keeps its
            // drawn content and what was typed there.
            const Content = tabs().find((tab) => tab.id === id)!.content;
            return (
              <div
                class="settings-modal-tab-panel"
                role="tabpanel"
                data-tab={id}
                aria-labelledby={`settings-tab-${props.kind}-${id}`}
              >
                <ZoneBoundary zone={`settings-${id}`}>
                  <Content />
                </ZoneBoundary>
              </div>
            );
          }}
        </Show>
      </SettingsDialogShell>
    </SettingsScreenProvider>
  );
};
