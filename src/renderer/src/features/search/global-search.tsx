import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Button } from '@tevu/ui/button.tsx';
import { Combobox } from '@tevu/ui/combobox.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { sidebarMessageTime } from '@tevu/ui/features/agent-state/agent-state.ts';
import { SlidingTabs } from '@tevu/ui/sliding-tabs.tsx';
import { Kbd } from '@tevu/ui/surface.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { MOD_KEY } from '../window/platform-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import './global-search.css';
import { EVERYTHING, matchParts, searchSections } from './search-results.ts';
import { type SearchHit, searchSources } from './search-sources.ts';

const Highlighted = (props: { readonly text: string; readonly query: string }) => (
  <For each={matchParts(props.text, props.query)}>
    {({ text, match }) => (
      <Show when={match} fallback={text}>
        {<mark>{text}</mark>}
      </Show>
    )}
  </For>
);

const ResultRow = (props: { readonly hit: SearchHit; readonly query: string }) => {
  const { format } = useText();
  return (
    <span class="global-search-result">
      <span class="global-search-picture">{props.hit.picture()}</span>
      <span class="global-search-words">
        <span class="global-search-result-title">
          <Highlighted text={props.hit.name} query={props.query} />
          <Show when={props.hit.tag}>{(tag) => <small>{tag()}</small>}</Show>
        </span>
        <Show when={props.hit.detail}>
          {(detail) => (
            <span class="global-search-result-detail">
              <Highlighted text={detail()} query={props.query} />
            </span>
          )}
        </Show>
      </span>
      <Show when={props.hit.time}>{(time) => <time dateTime={time()}>{sidebarMessageTime(time(), format)}</time>}</Show>
    </span>
  );
};

/** Finds agents, what was said, files and what the application can do, and opens what the person picks. */
export const GlobalSearch = () => {
  const { t } = useText();
  const { setGlobalSearchVisibility } = useNavigation();
  const close = () => setGlobalSearchVisibility(false);
  const [query, setQuery] = createSignal('');
  const [tab, setTab] = createSignal(EVERYTHING);

  const words = () => query().trim();
  const sources = searchSources.map((source) => {
    const isAlone = () => tab() === source.id;
    const isWanted = () => isAlone() || tab() === EVERYTHING;
    return { ...source, isWanted, ...source.useHits({ query: words, isWanted, isAlone }) };
  });
  const tabs = [EVERYTHING, ...sources.filter(({ hasTab }) => hasTab).map(({ id }) => id)];
  const titleOf = (name: string): MessageKey => sources.find(({ id }) => id === name)?.title ?? 'conversation.globalSearch.all';

  const sections = createMemo(() =>
    searchSections(
      tab(),
      query(),
      sources.map((source) => ({ ...source, found: source.found() })),
    ),
  );
  const results = createMemo(() => sections().flatMap((section) => section.results));
  const headingOf = (hit: SearchHit): string => {
    const { title, total, isOpenEnded } = sections().find((section) => section.results.includes(hit))!;
    return `${t(title)} · ${isOpenEnded ? t('conversation.globalSearch.countMore', { shown: total }) : total}`;
  };
  const hosts = () => sources.flatMap(({ host, isWanted }) => (host && isWanted() ? host : []));
  const isSearching = () => hosts().some((host) => host.isSearching());
  const failed = () => hosts().find((host) => host.hasFailed());

  const activate = (hit: SearchHit | undefined): void => {
    if (!hit) return;
    close();
    // The dialog gives the focus back first.
    setTimeout(() => hit.open());
  };
  const followKeys = (event: KeyboardEvent): void => {
    // While an input method composes, all keys are its own, and Escape closes only its window.
    if (event.isComposing) event.stopPropagation();
    if (event.isComposing || event.altKey) return;
    const hasModifier = event.metaKey || event.ctrlKey;
    if (event.key === 'Tab' && !hasModifier) {
      if (failed() && !event.shiftKey) return;
      const place = tabs.indexOf(tab()) + (event.shiftKey ? -1 : 1);
      setTab(tabs.at(place % tabs.length)!);
    } else if (hasModifier && !event.shiftKey && /^[1-9]$/.test(event.key)) activate(results()[Number(event.key) - 1]);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  /** The next page comes as the end of this one comes into view. */
  const followScroll = ({ target }: Event): void => {
    const { scrollHeight, scrollTop, clientHeight } = target as Element;
    if (tab() === EVERYTHING || scrollHeight - scrollTop - clientHeight > clientHeight) return;
    for (const host of hosts()) host.readMore();
  };

  return (
    <Dialog open onOpenChange={(open) => open || close()}>
      <Dialog.Content class="global-search-dialog" overlayClass="global-search-overlay">
        <Dialog.Title class="tevu-visually-hidden">{t('conversation.globalSearch.title')}</Dialog.Title>
        <div
          class="global-search"
          ref={(element) => {
            // By itself the dialog takes the focus a moment later, and the first letters would go to a chat.
            queueMicrotask(() => element.querySelector('input')?.focus());
            element.addEventListener('keydown', followKeys, { capture: true });
            element.addEventListener('scroll', followScroll, { capture: true, passive: true });
          }}
        >
          <Combobox<SearchHit>
            class="global-search-control"
            options={results()}
            optionValue={({ id }) => id}
            optionTextValue={({ name }) => name}
            optionGroup={headingOf}
            isSearched
            query={query()}
            onQueryChange={setQuery}
            onChange={activate}
            label={t('conversation.globalSearch.title')}
            placeholder={t('common.search')}
            empty={isSearching() || (words() === '' && results().length === 0) ? <span /> : undefined}
          >
            {(hit) => <ResultRow hit={hit} query={query()} />}
          </Combobox>
          <SlidingTabs.Root class="global-search-filters" value={tab()} onChange={setTab}>
            <SlidingTabs.List size="sm" aria-label={t('conversation.globalSearch.filter')}>
              <For each={tabs}>
                {(name) => (
                  <SlidingTabs.Trigger value={name} tabIndex={-1}>
                    {t(titleOf(name))}
                  </SlidingTabs.Trigger>
                )}
              </For>
            </SlidingTabs.List>
          </SlidingTabs.Root>
          <Show when={failed()}>
            {(host) => (
              <p class="global-search-failed" role="alert">
                {t('conversation.globalSearch.failed')}
                <Button size="sm" variant="secondary" onClick={() => host().retry()}>
                  {t('common.retry')}
                </Button>
              </p>
            )}
          </Show>
          <footer class="global-search-hints" aria-hidden="true">
            <For
              each={
                [
                  ['↑↓', 'conversation.globalSearch.hint.navigate'],
                  ['↵', 'conversation.globalSearch.hint.open'],
                  ['⇥', 'conversation.globalSearch.hint.filter'],
                  [`${MOD_KEY} 1–9`, 'conversation.globalSearch.hint.jump'],
                  [t('conversation.globalSearch.hint.escapeKey'), 'conversation.globalSearch.hint.close'],
                ] as const
              }
            >
              {([keys, hint]) => (
                <span>
                  <Kbd>{keys}</Kbd> {t(hint)}
                </span>
              )}
            </For>
          </footer>
        </div>
      </Dialog.Content>
    </Dialog>
  );
};
