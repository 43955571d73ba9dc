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
  const keyDown = (event: KeyboardEvent): void => {
    if (event.isComposing) return;
    const step = event.key === 'ArrowDown' || (event.key === 'Enter' && event.shiftKey) ? 1 : -1;
    if (event.key === 'Escape') close();
    else if (['Enter', 'ArrowUp', 'ArrowDown'].includes(event.key)) search.move(step);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  const Field = () => {
    let field!: HTMLInputElement;
    createEffect(
      on(search.focusRequest, () => {
        field.focus();
        field.select();
      }),
    );
    return (
      <search class="chat-search-bar">
        <SearchInput
          ref={(element) => {
            field = element;
          }}
          aria-label={t('chat.search.label')}
          placeholder={t('chat.search.label')}
          value={search.query()}
          onValueChange={search.setQuery}
          onKeyDown={keyDown}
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
