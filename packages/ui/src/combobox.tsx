import {
  createEffect,
  createMemo,
  createSignal,
  createUniqueId,
  For,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
  untrack,
} from 'solid-js';
import './combobox.css';
import { cx } from './cx.ts';
import { CheckIcon } from './icon.tsx';
import { createScrollFades } from './scroll-fades.ts';
import { SearchInput } from './search-input.tsx';
import { searchText } from './search-text.ts';
import './select.css';
import { useText } from './text.tsx';

/** So many rows are drawn at once; the others when they come near. */
const AT_ONCE = 30;
/** In pixels from the edges of the list. */
const NEAR = 600;

export interface ComboboxProps<Option> {
  options: readonly Option[];
  /** The current choice, which carries a check. */
  value?: Option | null | undefined;
  onChange: (option: Option) => void;
  /** What tells options apart: the option as text, when absent. */
  optionValue?: ((option: Option) => string) | undefined;
  /** The text that the search matches, and that a row shows unless `children` draws it. */
  optionTextValue: (option: Option) => string;
  optionDisabled?: ((option: Option) => boolean) | undefined;
  /** The heading over the rows that share it and stand together. */
  optionGroup?: ((option: Option) => string | undefined) | undefined;
  /** The words in the field, when the caller holds them. */
  query?: string | undefined;
  onQueryChange?: ((query: string) => void) | undefined;
  /** Says that the caller has searched already: every option is shown. */
  isSearched?: boolean | undefined;
  /** The name of field and list. */
  label?: string | undefined;
  placeholder?: string | undefined;
  /** What stands in place of the rows when nothing matches. */
  empty?: JSX.Element;
  /** Draws a row. */
  children?: ((option: Option) => JSX.Element) | undefined;
  class?: string | undefined;
}

/** A search field over the list that it narrows. The focus stays in the field while the keys move through the rows. */
export const Combobox = <Option,>(props: ComboboxProps<Option>) => {
  const { t } = useText();
  const id = createUniqueId();
  const [ownQuery, setOwnQuery] = createSignal('');
  const query = () => props.query ?? ownQuery();
  const key = (option: Option) => props.optionValue?.(option) ?? String(option);
  const isCurrent = (option: Option) => props.value != null && key(props.value) === key(option);
  const isDisabled = (option: Option) => props.optionDisabled?.(option) === true;

  const matches = createMemo(() => {
    const wanted = searchText(query());
    if (!wanted || props.isSearched) return props.options;
    return props.options.filter((option) => searchText(props.optionTextValue(option)).includes(wanted));
  });
  const [highlighted, setHighlighted] = createSignal(0);
  createEffect(on(query, (words) => setHighlighted(words ? 0 : Math.max(0, matches().findIndex(isCurrent)))));

  let list!: HTMLDivElement;
  const fades = createScrollFades();
  onCleanup(fades.stop);
  const reveal = (index: number, block: ScrollLogicalPosition = 'nearest') =>
    list.querySelectorAll('[role="option"]')[index]?.scrollIntoView({ block });
  // The choice stands among its neighbours, not at an edge that cuts a row.
  onMount(() => reveal(highlighted(), 'center'));
  const arrivals = new WeakMap<Element, () => void>();
  let nearness: IntersectionObserver | undefined;
  onCleanup(() => nearness?.disconnect());
  /** What a row shows. A long list costs only what can be seen of it. */
  const Content = (row: { readonly option: Option; readonly index: number }) => {
    const [isNear, setNear] = createSignal(row.index < AT_ONCE);
    const follow = (place: Element): void => {
      nearness ??= new IntersectionObserver(
        (entries) => {
          for (const { isIntersecting, target } of entries) if (isIntersecting) arrivals.get(target)?.();
        },
        { root: list, rootMargin: `${NEAR}px 0px` },
      );
      const observer = nearness;
      arrivals.set(place, () => setNear(true));
      observer.observe(place);
      onCleanup(() => observer.unobserve(place));
    };
    return (
      <Show when={isNear()} fallback={<span ref={follow}>{props.optionTextValue(row.option)}</span>}>
        {props.children?.(row.option) ?? props.optionTextValue(row.option)}
      </Show>
    );
  };
  const heading = (option: Option, index: number): string | undefined => {
    const before = matches()[index - 1];
    const group = props.optionGroup?.(option);
    return before !== undefined && props.optionGroup?.(before) === group ? undefined : group;
  };
  createEffect(on(highlighted, (index) => reveal(index), { defer: true }));

  /** The next row that can be chosen, round the ends of the list. */
  const move = (step: 1 | -1): void => {
    const rows = matches();
    for (let distance = 1; distance <= rows.length; distance++) {
      const index = (highlighted() + step * distance + rows.length * distance) % rows.length;
      const option = rows[index];
      if (option !== undefined && !isDisabled(option)) return void setHighlighted(index);
    }
  };
  const choose = (option: Option | undefined): void => {
    if (option !== undefined && !isDisabled(option)) props.onChange(option);
  };
  const handleKey = (event: KeyboardEvent): void => {
    if (event.isComposing) return;
    if (event.key === 'ArrowDown') move(1);
    else if (event.key === 'ArrowUp') move(-1);
    else if (event.key === 'Enter') choose(matches()[highlighted()] ?? matches()[0]);
    else return;
    event.preventDefault();
  };

  return (
    <div class={cx('tevu-combobox', props.class)}>
      <SearchInput
        role="combobox"
        aria-expanded="true"
        aria-autocomplete="list"
        aria-controls={`${id}-list`}
        aria-activedescendant={matches().length > 0 ? `${id}-${highlighted()}` : undefined}
        aria-label={props.label}
        placeholder={props.placeholder}
        value={query()}
        onValueChange={(words) => {
          setOwnQuery(words);
          props.onQueryChange?.(words);
        }}
        onKeyDown={handleKey}
      />
      <div
        ref={(element) => {
          list = element;
          fades.bind(element);
        }}
        id={`${id}-list`}
        class="tevu-combobox-list"
        classList={fades.classes()}
        role="listbox"
        aria-label={props.label ?? t('common.search')}
        onScroll={fades.measure}
      >
        <For each={matches()}>
          {(option, index) => (
            <>
              <Show when={heading(option, index())}>
                {(group) => (
                  <div class="tevu-combobox-group" role="presentation">
                    {group()}
                  </div>
                )}
              </Show>
              {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and takes the keys for every row */}
              <div
                id={`${id}-${index()}`}
                class="tevu-select-item"
                role="option"
                tabIndex={-1}
                aria-selected={isCurrent(option)}
                aria-disabled={isDisabled(option) ? true : undefined}
                data-highlighted={highlighted() === index() ? '' : undefined}
                data-disabled={isDisabled(option) ? '' : undefined}
                data-sound-select=""
                onPointerMove={() => setHighlighted(index())}
                // The field keeps the focus.
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => choose(option)}
              >
                <span class="tevu-select-item-label">
                  <Content option={option} index={untrack(index)} />
                </span>
                <Show when={isCurrent(option)}>
                  <span class="tevu-select-item-indicator">
                    <CheckIcon />
                  </span>
                </Show>
              </div>
            </>
          )}
        </For>
      </div>
      <Show when={matches().length === 0}>
        <div class="tevu-combobox-empty" role="status">
          {props.empty ?? t('common.noMatches')}
        </div>
      </Show>
    </div>
  );
};
