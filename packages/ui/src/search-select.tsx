import { createSignal, createUniqueId, type JSX, Show } from 'solid-js';
import { Combobox } from './combobox.tsx';
import { cx } from './cx.ts';
import { OutsideField, useField } from './field.tsx';
import { ChevronsUpDownIcon } from './icon.tsx';
import { Popover } from './popover.tsx';
import './search-select.css';
import './select.css';

export interface SearchSelectProps<Option> {
  options: readonly Option[];
  /** Null shows an empty trigger. */
  value: Option | null;
  onChange: (option: Option) => void;
  /** The text of an option's row. */
  label: (option: Option) => string;
  /** What tells options apart: the option as text, when absent. */
  optionValue?: ((option: Option) => string) | undefined;
  /** The text that the search matches: the label, when absent. */
  optionTextValue?: ((option: Option) => string) | undefined;
  /** What the trigger shows for the current choice: its label, when absent. */
  valueContent?: ((option: Option) => JSX.Element) | undefined;
  /** Stands in place of the trigger's value. */
  children?: JSX.Element;
  open?: boolean | undefined;
  onOpenChange?: ((isOpen: boolean) => void) | undefined;
  placement?: 'bottom' | 'bottom-start' | 'bottom-end' | 'top' | 'top-start' | 'top-end' | undefined;
  /** Places the list at this element and draws no trigger: the caller opens it. */
  anchor?: (() => Element | null | undefined) | undefined;
  mount?: HTMLElement | undefined;
  size?: 'sm' | 'md' | undefined;
  disabled?: boolean | undefined;
  'aria-label'?: string | undefined;
  'aria-labelledby'?: string | undefined;
  class?: string | undefined;
}

/** One choice out of a long list, such as the time zones, found by typing. */
export const SearchSelect = <Option,>(props: SearchSelectProps<Option>) => {
  const field = useField();
  const valueId = `search-select-value-${createUniqueId()}`;
  const [ownOpen, setOwnOpen] = createSignal(false);
  const isOpen = () => props.open ?? ownOpen();
  const setOpen = (next: boolean): void => {
    if (next === isOpen()) return;
    setOwnOpen(next);
    props.onOpenChange?.(next);
  };
  const labelledBy = () =>
    props['aria-label']
      ? undefined
      : cx(props['aria-labelledby'] ?? field?.labelId, !('children' in props) && valueId) || undefined;

  return (
    <Popover
      open={isOpen()}
      onOpenChange={setOpen}
      modal
      placement={props.placement ?? 'bottom'}
      getAnchorRect={(trigger) => (props.anchor?.() ?? trigger)?.getBoundingClientRect()}
    >
      <Show when={!props.anchor}>
        <Popover.Trigger
          id={field?.controlId}
          class={cx('tevu-control', 'tevu-select-trigger', props.class)}
          data-slot="select-trigger"
          data-size={props.size ?? 'md'}
          data-invalid={field?.invalid ? '' : undefined}
          data-sound-open=""
          data-sound-emphasis="subtle"
          aria-label={props['aria-label']}
          aria-labelledby={labelledBy()}
          aria-describedby={field?.describedBy}
          disabled={props.disabled}
          onKeyDown={(event: KeyboardEvent) => {
            if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
            event.preventDefault();
            setOpen(true);
          }}
        >
          {props.children ?? (
            <span id={valueId} class="tevu-select-value">
              {props.value === null ? '' : (props.valueContent ?? props.label)(props.value)}
            </span>
          )}
          <ChevronsUpDownIcon class="tevu-select-trigger-icon" />
        </Popover.Trigger>
      </Show>
      <Popover.Content class="tevu-search-select-content" mount={props.mount} aria-label={props['aria-label']}>
        <OutsideField>
          <Combobox
            options={props.options}
            value={props.value}
            optionValue={props.optionValue}
            optionTextValue={props.optionTextValue ?? props.label}
            label={props['aria-label']}
            onChange={(option) => {
              setOpen(false);
              props.onChange(option);
            }}
          >
            {props.label}
          </Combobox>
        </OutsideField>
      </Popover.Content>
    </Popover>
  );
};
