/*
 * Holds the keyboard handling of a chat in two parts. One handler moves the focus between message
 * rows and is attached to an element around the list; the other listens on the document for keys
 * that concern the whole chat. Both skip events whose default was prevented, which is how an inner
 * handler claims a key.
 */
import { onCleanup, onMount } from 'solid-js';
import { useComposers } from '../../composer/composers-context.tsx';
import { isModKey } from '../../window/platform-context.tsx';
import { usePaneChrome } from '../../workspace/panes/pane-chrome.ts';
import { useSidePanel } from '../panel/side-panel-context.ts';
import { useChatView } from './chat-view.ts';

const MESSAGE = '.tevu-message-row';

/** From message to message, once the reader has stepped in among them with Enter. */
export const stepThroughMessages = (event: KeyboardEvent): void => {
  const { key, target, currentTarget } = event;
  if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const list = (currentTarget as HTMLElement).querySelector<HTMLElement>('.tevu-message-list');
  const messages = [...(list?.querySelectorAll<HTMLElement>(MESSAGE) ?? [])];
  const to = (message: HTMLElement | undefined): void => {
    if (!message) return;
    event.preventDefault();
    // The browser's own scrolling is held back, so that the next line moves the list only as far
    // as the row needs.
    message.focus({ preventScroll: true });
    message.scrollIntoView({ block: 'nearest' });
  };
  if (target === list && key === 'Enter') {
    const { bottom = 0 } = list?.getBoundingClientRect() ?? {};
    // Picks the lowest message that begins above the bottom edge of the list. With the edge at 800
    // and tops at 300, 650 and 900, it is the one at 650.
    to(messages.findLast((message) => message.getBoundingClientRect().top < bottom));
  }
  const place = messages.indexOf(target as HTMLElement);
  // Keys from a button or field inside a row end here, because only the row itself is in the list.
  if (place === -1) return;
  // At the first message the index is -1, which gives undefined, and the key keeps its default.
  if (key === 'ArrowUp') to(messages[place - 1]);
  if (key === 'ArrowDown') to(messages[place + 1]);
  if (key === 'Escape') {
    // Without this the same Escape would go on to close the search or the side panel.
    event.preventDefault();
    list?.focus({ preventScroll: true });
  }
};

/** Keys that mean the chat as a whole, wherever the focus is: of chats side by side, the one in use. */
export const followChatKeys = (): void => {
  const { search, target } = useChatView();
  const composers = useComposers();
  const pane = usePaneChrome();
  const { setActiveRightPanel, sidePanelOpen } = useSidePanel();
  const keyDown = (event: KeyboardEvent): void => {
    // Compared with false, so that a chat without pane chrome still answers.
    if (event.defaultPrevented || pane?.isFocused() === false) return;
    const isOver =
      event.target instanceof Element && event.target.closest('[role="dialog"], [role="alertdialog"], [role="menu"]');
    if (isOver) return;
    // Escape undoes one thing at a time: first the search, then the edit of a queued message, then
    // the side panel.
    if (event.key.toLowerCase() === 'f' && isModKey(event) && !event.shiftKey && !event.altKey) {
      event.preventDefault();
      search.open();
    } else if (event.key === 'Escape' && search.isOpen()) {
      event.preventDefault();
      search.close();
    } else if (event.key === 'Escape' && target.kind === 'agent' && composers.queueEditOf(target)) {
      void composers.cancelQueuedMessageEdit(target);
    } else if (event.key === 'Escape' && sidePanelOpen()) {
      event.preventDefault();
      setActiveRightPanel('none');
      // The focus may have stood in the panel.
      if (document.activeElement === document.body) composers.focusComposer(target);
    }
  };
  // Each mounted chat adds a listener of its own, and the check of the pane's focus picks the one
  // that acts.
  onMount(() => {
    document.addEventListener('keydown', keyDown);
    onCleanup(() => document.removeEventListener('keydown', keyDown));
  });
};
