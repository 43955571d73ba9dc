import { Show, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { SearchIcon } from './icon.tsx';
import { Input, type InputProps } from './input.tsx';
import { useText } from './text.tsx';

export interface SearchInputProps extends InputProps {
  /** The keys that lead here, shown while the field is empty. */
  hint?: string | undefined;
}

export const SearchInput = (props: SearchInputProps) => {
  const { t } = useText();
  const [own, rest] = splitProps(props, ['class', 'hint']);
  return (
    <div class={cx('tevu-search-input', own.class)}>
      <SearchIcon />
      <Input
        type="search"
        autocomplete="off"
        spellcheck={false}
        placeholder={t('common.search')}
        aria-label={rest.placeholder ?? t('common.search')}
        {...rest}
      />
      <Show when={own.hint}>
        <span class="tevu-search-input-hint" aria-hidden="true">
          {own.hint}
        </span>
      </Show>
    </div>
  );
};
