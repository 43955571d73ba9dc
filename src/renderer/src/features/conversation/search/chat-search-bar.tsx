/*
 * Draws the search field over a chat, with the place among the matches and buttons to step and
 * close. The search itself lives in the chat view: typing sets its query, keys and buttons move
 * through its matches, and its signals come back as the count. Closing from here also sends the
 * focus to the composer.
 */
import { ChevronDownIcon, ChevronUpIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { SearchInput } from '@tevu/ui/search-input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, on, Show } from 'solid-js';
import { useComposers } from '../../composer/composers-context.tsx';
import { useChatView } from '../timeline/chat-view.ts';
import './chat-search-bar.css';

/** Over the chat while the person looks for something in it. */
export const ChatSearchBar = () => {
  const { t, format } = useText();
  const { search, target } = useChatView();
  const { focusComposer } = useComposers();
  const close = (): void => {
    search.close();
    focusComposer(target);
  };
  // Preventing the default keeps the arrows from moving the caret, and also tells the chat's own
  // key handlers, which skip such events, that the key is used up.
  const take = (event: KeyboardEvent): void => {
    event.preventDefault();
    event.stopPropagation();
  };
  const stepWithKeys = (event: KeyboardEvent): void => {
    // While an input method composes, Enter and the arrows belong to it and must not move the
    // search.
    if (event.isComposing || !['Enter', 'ArrowUp', 'ArrowDown'].includes(event.key)) return;
    // Enter and ArrowUp go to older matches, Shift+Enter and ArrowDown to newer ones. Places count
    // from the newest, so Enter at place 3 of 10 leads to place 4.
    search.move(event.key === 'ArrowDown' || (event.key === 'Enter' && event.shiftKey) ? 1 : -1);
    take(event);
  };
  const closeWithKey = (event: KeyboardEvent): void => {
    if (event.isComposing || event.key !== 'Escape') return;
    close();
    take(event);
  };
  const Field = () => {
    let field!: HTMLInputElement;
    // Runs once when the field appears, and again when the search is opened while the bar already
    // stands. Selecting the text lets new typing replace the old query.
    createEffect(
      on(search.focusRequest, () => {
        field.focus();
        field.select();
      }),
    );
    return (
      <search class="chat-search-bar" onKeyDown={closeWithKey}>
        <SearchInput
          ref={(element) => {
            field = element;
          }}
          aria-label={t('chat.search.label')}
          placeholder={t('chat.search.label')}
          value={search.query()}
          onValueChange={search.setQuery}
          onKeyDown={stepWithKeys}
        />
        <Show when={search.query().trim() !== ''}>
          <span class="chat-search-count" role="status">
            <Show when={search.total() > 0} fallback={search.isSearching() ? '…' : t('common.noMatches')}>
              {t('chat.search.place', { place: format.number(search.place()), total: format.number(search.total()) })}
            </Show>
          </span>
        </Show>
        <IconButton size="icon-sm" label={t('chat.search.older')} disabled={search.total() === 0} onClick={() => search.move(-1)}>
          <ChevronUpIcon />
        </IconButton>
        <IconButton size="icon-sm" label={t('chat.search.newer')} disabled={search.total() === 0} onClick={() => search.move(1)}>
          <ChevronDownIcon />
        </IconButton>
        <IconButton size="icon-sm" label={t('common.close')} onClick={close}>
          <XIcon />
        </IconButton>
      </search>
    );
  };
  return (
    <Show when={search.isOpen()}>
      <Field />
    </Show>
  );
};
