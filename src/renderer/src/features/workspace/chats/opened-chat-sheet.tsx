import { createMemo, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { ZoneBoundary } from '../../../zone-boundary.tsx';
import { useLayout } from '../layout-context.tsx';
import { type PaneChrome, PaneChromeContext } from '../panes/pane-chrome.ts';
import { chatKinds, type ListedChat } from './chat-kind.ts';

/** The sheet of a chat that is not with an agent. */
export const OpenedChatSheet = (props: { readonly chat: ListedChat }) => {
  const { isSmallWindow } = useLayout();
  const view = createMemo(() => chatKinds.find(({ id }) => id === props.chat.kind)?.view);
  const chrome: PaneChrome = {
    isFocused: () => true,
    close: () => null,
    showsChats: isSmallWindow,
  };
  return (
    <main class="sheet split-pane-focused" tabIndex={-1} aria-label={props.chat.name}>
      <PaneChromeContext.Provider value={chrome}>
        <ZoneBoundary zone="chat" centered>
          <Show when={props.chat.id} keyed>
            {(id) => <Dynamic component={view()} id={id} />}
          </Show>
        </ZoneBoundary>
      </PaneChromeContext.Provider>
    </main>
  );
};
