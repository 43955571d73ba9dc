import {
  isProviderId,
  type ModelId,
  type ProviderAccountId,
  type ProviderId,
  type ReasoningEffort,
} from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { cx } from '@tevu/ui/cx.ts';
import { OutsideField, useField } from '@tevu/ui/field.tsx';
import { ChevronsUpDownIcon } from '@tevu/ui/icon.tsx';
import { Popover } from '@tevu/ui/popover.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, createUniqueId, For, onMount, Show } from 'solid-js';
import { chosenEntry, entryState, type PickerSource, pickerEntries } from './picker-entries.ts';
import { isChosenModel, pickerModels } from './picker-models.ts';
import { entryName, PickerPanel } from './picker-panel.tsx';
import { ProviderMark } from './provider-mark.tsx';
import './provider-model-picker.css';

export interface ProviderModelPickerProps extends PickerSource {
  readonly reasoningEffort?: ReasoningEffort | undefined;
  readonly fastMode?: boolean | undefined;
  readonly disabled?: boolean | undefined;
  /** "field" looks like a select, "chip" like a quiet button. */
  readonly look?: 'field' | 'chip' | undefined;
  /** Where the bottom left corner of the panel stands instead of at the trigger. */
  readonly place?: ((trigger: DOMRect) => { readonly x: number; readonly y: number }) | undefined;
  /** Gets what opens the panel, for whoever sends a person to it. */
  readonly opener?: ((open: () => void) => void) | undefined;
  /** What a change costs, at the bottom of the panel. */
  readonly switchCostNote?: string | undefined;
  readonly onChange: (model: ModelId, provider: ProviderId, accountId: ProviderAccountId | undefined) => void;
  readonly onReasoningEffortChange?: ((effort: ReasoningEffort) => void) | undefined;
  readonly onFastModeChange?: ((isOn: boolean) => void) | undefined;
  /** A failure of its answer shows in the panel. */
  readonly onConnectProvider?: ((provider: ProviderId) => unknown) | undefined;
  readonly onDownloadProvider?: ((provider: ProviderId) => void) | undefined;
  readonly onCancelProviderDownload?: ((provider: ProviderId) => void) | undefined;
  /** Gets the trigger, for the focus to come back to. */
  readonly onAddCustomProvider?: ((trigger: HTMLElement) => void) | undefined;
}

/** The provider, its account, the model, its effort and its pace: one control for all that an agent runs on. It saves nothing. */
export const ProviderModelPicker = (props: ProviderModelPickerProps) => {
  const { t } = useText();
  const field = useField();
  const id = createUniqueId();
  const [isOpen, setOpen] = createSignal(false);
  let trigger!: HTMLElement;

  const entries = createMemo(() => pickerEntries(props, props.onAddCustomProvider !== undefined));
  const chosen = createMemo(() => chosenEntry(entries(), props));
  const [visited, setVisited] = createSignal<string | null>(null);
  const shown = createMemo(() => entries().find(({ key }) => key === visited()) ?? chosen() ?? entries()[0]);
  // By their keys, entries keep their elements while the host tells news of its providers.
  const keys = createMemo(() => entries().map(({ key }) => key));
  const entryOf = (key: string) => entries().find((entry) => entry.key === key)!;

  const model = createMemo(() => pickerModels(props.modelOptions).find((row) => isChosenModel(row, props.provider, props.model)));
  const effort = createMemo(() => {
    const current = model();
    const variant = current?.variants.find(({ id: variantId }) => variantId === props.model)?.effort;
    return variant ?? props.reasoningEffort ?? current?.option.defaultReasoningEffort;
  });

  onMount(() => props.opener?.(() => setOpen(true)));

  /** The rail is one stop of the Tab key; the arrows move in it and show what they pass. */
  const moveInRail = (event: KeyboardEvent & { currentTarget: HTMLElement }): void => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    const next = (keys().indexOf(shown()?.key ?? '') + step + keys().length) % keys().length;
    setVisited(keys()[next] ?? null);
    event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[next]?.focus();
  };

  const anchor = (own: Element | undefined) => {
    const rectangle = own?.getBoundingClientRect();
    return rectangle && props.place ? { ...props.place(rectangle), width: rectangle.width, height: 0 } : rectangle;
  };

  return (
    <Popover
      open={isOpen()}
      onOpenChange={(next) => {
        if (next) setVisited(null);
        setOpen(next);
      }}
      placement={props.place ? 'top-start' : 'bottom-end'}
      getAnchorRect={anchor}
    >
      <Popover.Trigger
        ref={(element: HTMLElement) => {
          trigger = element;
        }}
        as={props.look === 'chip' ? Button : undefined}
        variant="ghost"
        id={field?.controlId}
        class={cx('picker-trigger', props.look !== 'chip' && 'tevu-control tevu-select-trigger')}
        data-size="md"
        data-sound-open=""
        aria-labelledby={field ? `${field.labelId} ${id}-value` : undefined}
        disabled={props.disabled}
      >
        <ProviderMark rail={chosen()?.rail ?? (isProviderId(props.provider) ? props.provider : null)} />
        <span id={`${id}-value`} class="picker-value">
          <span class="picker-value-name">{model()?.name ?? props.model}</span>
          <Show when={model()?.option.supportedReasoningEfforts.length ? effort() : undefined}>
            {(level) => <span class="picker-value-effort">{t(`provider.effort.${level()}`)}</span>}
          </Show>
        </span>
        <Show when={props.look !== 'chip'}>
          <ChevronsUpDownIcon class="tevu-select-trigger-icon" />
        </Show>
      </Popover.Trigger>
      <Popover.Content
        class="picker"
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          document.querySelector<HTMLElement>(`[id="${id}-panel"] :is(input, button)`)?.focus();
        }}
      >
        <OutsideField>
          <Popover.Title class="tevu-visually-hidden">{t('provider.picker.title')}</Popover.Title>
          <div
            class="picker-rail"
            role="tablist"
            aria-orientation="vertical"
            aria-label={t('provider.picker.title')}
            onKeyDown={moveInRail}
          >
            <For each={keys()}>
              {(key) => (
                <button
                  type="button"
                  role="tab"
                  class="picker-tab"
                  aria-label={entryName(entryOf(key), t)}
                  aria-selected={key === shown()?.key}
                  aria-controls={`${id}-panel`}
                  tabIndex={key === shown()?.key ? 0 : -1}
                  data-off={key !== chosen()?.key && !entryState(entryOf(key), props).isUsable ? '' : undefined}
                  data-sound-select=""
                  onClick={() => setVisited(key)}
                >
                  <ProviderMark rail={entryOf(key).rail} />
                </button>
              )}
            </For>
          </div>
          <div id={`${id}-panel`} class="picker-panel" role="tabpanel" aria-labelledby={`${id}-panel-name`}>
            <Show when={shown()?.key} keyed>
              {(key) => (
                <PickerPanel
                  picker={props}
                  entry={entryOf(key)}
                  model={model()}
                  effort={effort()}
                  nameId={`${id}-panel-name`}
                  onAddCustomProvider={() => {
                    setOpen(false);
                    props.onAddCustomProvider?.(trigger);
                  }}
                />
              )}
            </Show>
          </div>
        </OutsideField>
      </Popover.Content>
    </Popover>
  );
};
