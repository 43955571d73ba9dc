import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Button } from '@tevu/ui/button.tsx';
import { Combobox } from '@tevu/ui/combobox.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { sidebarMessageTime } from '@tevu/ui/features/agent-state/agent-state.ts';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { BotIcon, CheckCheckIcon, FileIcon, FolderPlusIcon } from '@tevu/ui/icon.tsx';
import { SlidingTabs } from '@tevu/ui/sliding-tabs.tsx';
import { Kbd } from '@tevu/ui/surface.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, type JSX, Show } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { useConversation } from '../conversation/conversation-context.tsx';
import { useSidebar } from '../sidebar/sidebar-context.tsx';
import { MOD_KEY } from '../window/platform-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import './global-search.css';
import { createHostSearch } from './host-search.ts';
import {
  type Found,
  type GlobalSearchResult,
  matchParts,
  messageWords,
  resultKey,
  SEARCH_TABS,
  type SearchAction,
  type SearchTab,
  searchSections,
  snippetAround,
} from './search-results.ts';

const TABS: Readonly<Record<SearchTab, MessageKey>> = {
  all: 'conversation.globalSearch.all',
  agents: 'conversation.globalSearch.agents',
  messages: 'conversation.globalSearch.messages',
  files: 'conversation.globalSearch.files',
};
const FILES_PER_PAGE = 50;

const Highlighted = (props: { readonly text: string; readonly query: string }) => (
  <For each={matchParts(props.text, props.query)}>
    {({ text, match }) => (
      <Show when={match} fallback={text}>
        {<mark>{text}</mark>}
      </Show>
    )}
  </For>
);

interface ResultRowProps {
  readonly result: GlobalSearchResult;
  readonly query: string;
}

const ResultRow = (props: ResultRowProps) => {
  const { t, format } = useText();
  const row = (): { picture: JSX.Element; name: string; detail: string; tag?: string; time?: string } => {
    const { result } = props;
    if (result.kind === 'action') return { picture: <result.action.icon />, name: result.action.label, detail: '' };
    const { agent } = result;
    const face = <AgentAvatar agent={agent} />;
    if (result.kind === 'agent') return { picture: face, name: agent.name, detail: agent.title || agent.preview };
    if (result.kind === 'file') {
      return { picture: <FileIcon />, name: result.file.name, detail: agent.name, time: result.file.createdAt };
    }
    const { message } = result;
    const detail = snippetAround(messageWords(message), props.query);
    const tag = message.author === 'you' ? { tag: t('conversation.globalSearch.you') } : {};
    return { picture: face, name: agent.name, detail, time: message.createdAt, ...tag };
  };
  return (
    <span class="global-search-result" data-kind={props.result.kind}>
      <span class="global-search-picture">{row().picture}</span>
      <span class="global-search-words">
        <span class="global-search-result-title">
          <Highlighted text={row().name} query={props.query} />
          <Show when={row().tag}>{(tag) => <small>{tag()}</small>}</Show>
        </span>
        <Show when={row().detail}>
          {(detail) => (
            <span class="global-search-result-detail">
              <Highlighted text={detail()} query={props.query} />
            </span>
          )}
        </Show>
      </span>
      <Show when={row().time}>{(time) => <time dateTime={time()}>{sidebarMessageTime(time(), format)}</time>}</Show>
    </span>
  );
};

/** Finds agents, what was said, files and what the application can do, and opens what the person picks. */
export const GlobalSearch = (props: { readonly onClose: () => void }) => {
  const { t } = useText();
  const { agentList, agentOf, openAgentSetup } = useAgents();
  const { markAllAgentMessagesRead } = useConversation();
  const { selectAgent, searchGlobalMessages, selectGlobalSearchMessage } = useNavigation();
  const { layoutMutable, startCreateSection } = useSidebar();
  const [query, setQuery] = createSignal('');
  const [tab, setTab] = createSignal<SearchTab>('all');

  const words = () => query().trim();
  const shows = (kind: SearchTab) => tab() === 'all' || tab() === kind;
  const messages = createHostSearch(() => (shows('messages') && words() !== '' ? words() : null), searchGlobalMessages);
  const files = createHostSearch(
    () => (tab() === 'files' || (tab() === 'all' && words() !== '') ? words() : null),
    (wanted, cursor) =>
      conversationPort().agent.searchConversationFiles({
        query: wanted,
        limit: FILES_PER_PAGE,
        ...(cursor !== undefined && { cursor }),
      }),
  );

  const actions = (): SearchAction[] => [
    { id: 'new-agent', label: t('sidebar.new.agent'), icon: BotIcon, run: () => openAgentSetup() },
    ...(layoutMutable()
      ? [{ id: 'new-section', label: t('sidebar.new.section'), icon: FolderPlusIcon, run: () => startCreateSection() }]
      : []),
    {
      id: 'read-all',
      label: t('conversation.globalSearch.readAll'),
      icon: CheckCheckIcon,
      run: () => void markAllAgentMessagesRead(),
    },
  ];
  /** Hits of agents that are gone, or in another space, are left out. */
  const foundIn = <Hit extends { readonly agentId: string }>(
    { results, ...counts }: Found<Hit>,
    resultOf: (hit: Hit, agent: NonNullable<ReturnType<typeof agentOf>>) => GlobalSearchResult,
  ): Found<GlobalSearchResult> => ({
    ...counts,
    results: results.flatMap((hit) => {
      const agent = agentOf(hit.agentId);
      return agent ? [resultOf(hit, agent)] : [];
    }),
  });
  const sections = createMemo(() =>
    searchSections(tab(), query(), {
      agents: agentList().map((agent) => ({ kind: 'agent', agent })),
      actions: actions().map((action) => ({ kind: 'action', action })),
      messages: foundIn(messages.found(), ({ message }, agent) => ({ kind: 'message', agent, message })),
      files: foundIn(files.found(), ({ attachment: { id, name }, messageId, createdAt }, agent) => ({
        kind: 'file',
        agent,
        file: { id, name, messageId, createdAt },
      })),
    }),
  );
  const results = createMemo(() => sections().flatMap((section) => section.results));
  const headingOf = ({ kind }: GlobalSearchResult): string => {
    const { title, total, isOpenEnded } = sections().find((section) => section.kind === kind)!;
    return `${t(title)} · ${isOpenEnded ? t('conversation.globalSearch.countMore', { shown: total }) : total}`;
  };
  const isSearching = () => messages.isSearching() || files.isSearching();
  const hasFailed = () => messages.hasFailed() || files.hasFailed();

  const activate = (result: GlobalSearchResult | undefined): void => {
    if (!result) return;
    props.onClose();
    // The dialog gives the focus back first.
    setTimeout(() => {
      if (result.kind === 'action') result.action.run();
      else if (result.kind === 'agent') selectAgent(result.agent.id);
      else {
        const messageId = result.kind === 'file' ? result.file.messageId : result.message.id;
        void selectGlobalSearchMessage(result.agent.id, messageId);
      }
    });
  };
  const followKeys = (event: KeyboardEvent): void => {
    if (event.isComposing || event.altKey) return;
    const hasModifier = event.metaKey || event.ctrlKey;
    if (event.key === 'Tab' && !hasModifier) {
      if (hasFailed() && !event.shiftKey) return;
      const place = SEARCH_TABS.indexOf(tab()) + (event.shiftKey ? -1 : 1);
      setTab(SEARCH_TABS.at(place % SEARCH_TABS.length)!);
    } else if (hasModifier && !event.shiftKey && /^[1-9]$/.test(event.key)) activate(results()[Number(event.key) - 1]);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  /** The next page comes as the end of this one comes into view. */
  const followScroll = ({ target }: Event): void => {
    const { scrollHeight, scrollTop, clientHeight } = target as Element;
    if (tab() === 'all' || scrollHeight - scrollTop - clientHeight > clientHeight) return;
    (tab() === 'messages' ? messages : files).readMore();
  };

  return (
    <Dialog open onOpenChange={(open) => open || props.onClose()}>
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
          <Combobox<GlobalSearchResult>
            class="global-search-control"
            options={results()}
            optionValue={resultKey}
            optionTextValue={resultKey}
            optionGroup={headingOf}
            isSearched
            query={query()}
            onQueryChange={setQuery}
            onChange={activate}
            label={t('conversation.globalSearch.title')}
            placeholder={t('common.search')}
            empty={isSearching() || (words() === '' && tab() === 'messages') ? <span /> : undefined}
          >
            {(result) => <ResultRow result={result} query={query()} />}
          </Combobox>
          <SlidingTabs.Root class="global-search-filters" value={tab()} onChange={(next) => setTab(next as SearchTab)}>
            <SlidingTabs.List size="sm" aria-label={t('conversation.globalSearch.filter')}>
              <For each={SEARCH_TABS}>
                {(name) => (
                  <SlidingTabs.Trigger value={name} tabIndex={-1}>
                    {t(TABS[name])}
                  </SlidingTabs.Trigger>
                )}
              </For>
            </SlidingTabs.List>
          </SlidingTabs.Root>
          <Show when={hasFailed()}>
            <p class="global-search-failed" role="alert">
              {t('conversation.globalSearch.failed')}
              <Button size="sm" variant="secondary" onClick={() => (messages.hasFailed() ? messages : files).retry()}>
                {t('common.retry')}
              </Button>
            </p>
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
