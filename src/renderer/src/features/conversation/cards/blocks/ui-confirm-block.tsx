/*
 * Shows what has to be decided, as rows that may hold a select and an optional preview, with the
 * action buttons below. An action is answered at once, by holding its button, or after a second
 * question that takes the place of the buttons, and all these ways end in respond. The chosen
 * signal keeps the selects that the person has changed, and asking keeps the action that waits for
 * its second yes. Once frozen, the rows show the values of the response and the buttons are gone.
 */
import { ownValue } from '@tevu/contracts/runtime-values';
import { type UiBlockAction, type UiBlockSpec, uiBlockActionIsPrivileged, uiSelectRows } from '@tevu/contracts/ui-blocks';
import { Button, type ButtonVariant } from '@tevu/ui/button.tsx';
import { NativeSelect } from '@tevu/ui/native-select.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, createUniqueId, For, onCleanup, onMount, Show } from 'solid-js';
import { AutoPickLine } from '../question/auto-pick-line.tsx';
import { isFrozen, isLocked, sendUiBlockResponse, type UiBlockProps } from './block-props.ts';
import { UiBlockCard } from './ui-block-card.tsx';
import { UiHoldButton } from './ui-hold-button.tsx';

type ConfirmSpec = Extract<UiBlockSpec, { type: 'confirm' }>;

/** A few lines of what the answer is about. */
const UiConfirmPreview = (props: { text: string }) => {
  const { t } = useText();
  const id = createUniqueId();
  const [isExpanded, setExpanded] = createSignal(false);
  const [isClipped, setClipped] = createSignal(false);
  let region!: HTMLElement;
  const measure = (): void => {
    // Measured only while closed; the last result stands while it is open, since an opened region
    // says nothing about whether the closed one would cut the text.
    if (!isExpanded()) setClipped(region.scrollHeight > region.clientHeight);
  };
  onMount(() => {
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(region);
    // A ResizeObserver reports the size of a box, not its overflow. The paragraph can grow while
    // the region keeps its height, so it is watched too.
    for (const child of region.children) observer.observe(child);
    onCleanup(() => observer.disconnect());
  });
  return (
    <>
      <section
        ref={region}
        id={id}
        class="ui-block-preview"
        aria-label={t('uiBlock.confirm.previewLabel')}
        data-expanded={isExpanded() ? 'true' : undefined}
        tabIndex={isClipped() && !isExpanded() ? 0 : undefined}
      >
        <p>{props.text}</p>
      </section>
      <Show when={isClipped() || isExpanded()}>
        <Button
          variant="link"
          size="sm"
          aria-expanded={isExpanded()}
          aria-controls={id}
          onClick={() => {
            setExpanded((was) => !was);
            // Solid has already updated the region when the setter returns, so closing measures
            // the closed size. After opening, this does nothing.
            measure();
          }}
        >
          {t(isExpanded() ? 'uiBlock.confirm.hideFullPreview' : 'uiBlock.confirm.showFullPreview')}
        </Button>
      </Show>
    </>
  );
};

const VARIANTS: Readonly<Record<NonNullable<UiBlockAction['style']>, ButtonVariant>> = {
  primary: 'default',
  secondary: 'secondary',
  ghost: 'ghost',
  danger: 'destructive',
};

/** Something to look at, and a few buttons. */
export const UiConfirmBlock = (props: UiBlockProps<ConfirmSpec>) => {
  const { t, sourceText } = useText();
  const hintId = createUniqueId();
  // Holds only the selects that were changed. The others fall back to their first option in
  // optionOf, so the response carries what the person sees.
  const [chosen, setChosen] = createSignal<ReadonlyMap<string, string>>(new Map());
  const [asking, setAsking] = createSignal<UiBlockAction | null>(null);
  let actions!: HTMLDivElement;

  const optionOf = (select: string, options: readonly string[]): string => chosen().get(select) ?? options[0] ?? '';
  const variant = ({ style }: UiBlockAction): ButtonVariant => VARIANTS[style ?? 'secondary'];
  // Holding applies only if the spec sets confirmHold. If some actions are privileged, exactly
  // those are held; if none is, the first one is. With two plain actions the first is held and the
  // second is a normal button; if only the second is privileged, it is the other way round.
  // Actions are compared as objects, so the argument must come from props.spec.actions.
  const isHeld = (action: UiBlockAction): boolean => {
    if (props.spec.confirmHold === undefined) return false;
    const weighty = props.spec.actions.filter(({ id }) => uiBlockActionIsPrivileged(props.spec, id));
    return weighty.length > 0 ? weighty.includes(action) : action === props.spec.actions[0];
  };

  const respond = ({ id: actionId }: UiBlockAction): void => {
    if (isLocked(props)) return;
    // Brings the row of actions back, so that after a failed answer the person starts again from
    // there.
    setAsking(null);
    // Takes a value for each select row, touched or not: an untouched select "tone" with the
    // options calm and bold gives { tone: 'calm' }. Without such rows the response has no values
    // key at all.
    const picks = uiSelectRows(props.spec).map(({ select, options }) => [select, optionOf(select, options)]);
    const response = picks.length > 0 ? { actionId, values: Object.fromEntries(picks) } : { actionId };
    sendUiBlockResponse(props.spec, response, props.onRespond);
  };
  /** The row of buttons changes under the focus. */
  const show = (action: UiBlockAction | null): void => {
    // The buttons are already swapped when the setter returns, so the query below finds the new
    // ones. Asking puts the focus on cancel, which carries data-focus, and going back puts it on
    // the first button. Without this the focus would be lost with the removed button.
    setAsking(action);
    actions.querySelector<HTMLElement>(action ? '[data-focus]' : 'button')?.focus();
  };

  // On a held button, a completed hold responds at once, while onPress leads to the second
  // question, so there is a way to confirm without holding. An automatic answer borrows the
  // countdown line of the questions: it gets no questions and one choice, whose label is that of
  // the action to be taken.
  return (
    <UiBlockCard block={props} title={props.spec.title}>
      <Show when={props.spec.fields?.length}>
        <dl class="ui-block-rows">
          <For each={props.spec.fields}>
            {(row) => (
              <div>
                <dt>{sourceText(row.label)}</dt>
                <dd>
                  {'value' in row ? (
                    row.value
                  ) : isFrozen(props) ? (
                    ownValue(props.state.response?.values ?? {}, row.select)
                  ) : (
                    <NativeSelect
                      size="sm"
                      aria-label={sourceText(row.label)}
                      disabled={isLocked(props)}
                      value={optionOf(row.select, row.options)}
                      onChange={(event) => {
                        const { value } = event.currentTarget;
                        // A signal compares by reference, so the map is copied; changing it in
                        // place would update nothing.
                        setChosen((all) => new Map(all).set(row.select, value));
                      }}
                    >
                      <For each={row.options}>{(option) => <option value={option}>{option}</option>}</For>
                    </NativeSelect>
                  )}
                </dd>
              </div>
            )}
          </For>
        </dl>
      </Show>
      <Show when={props.spec.preview}>{(text) => <UiConfirmPreview text={text()} />}</Show>
      <Show when={!isFrozen(props)}>
        <div
          ref={actions}
          class="chat-card-actions"
          classList={{ 'ui-block-actions-auto': props.state.autoAnswer !== undefined }}
          aria-live="polite"
        >
          <Show
            when={asking()}
            fallback={
              <For each={props.spec.actions}>
                {(action) =>
                  isHeld(action) ? (
                    <UiHoldButton
                      holdMs={props.spec.confirmHold!}
                      variant={variant(action)}
                      disabled={isLocked(props)}
                      aria-describedby={hintId}
                      onHold={() => respond(action)}
                      onPress={() => show(action)}
                    >
                      {sourceText(action.label)}
                    </UiHoldButton>
                  ) : (
                    <Button
                      variant={variant(action)}
                      disabled={isLocked(props)}
                      onClick={() => (action.confirm ? show(action) : respond(action))}
                    >
                      {sourceText(action.label)}
                    </Button>
                  )
                }
              </For>
            }
          >
            {(action) => (
              <>
                <span class="ui-block-ask">{t('uiBlock.confirm.prompt', { action: sourceText(action().label) })}</span>
                <Button variant={variant(action())} disabled={isLocked(props)} onClick={() => respond(action())}>
                  {t('uiBlock.confirm.accept')}
                </Button>
                <Button data-focus="" variant="secondary" disabled={props.busy} onClick={() => show(null)}>
                  {t('common.cancel')}
                </Button>
              </>
            )}
          </Show>
        </div>
        <Show when={props.spec.actions.some(isHeld) && !asking()}>
          <p id={hintId} class="chat-card-hint ui-block-hint">
            {t('uiBlock.confirm.holdHint')}
          </p>
        </Show>
        <Show when={props.state.autoAnswer}>
          {(auto) => (
            <AutoPickLine
              questions={[]}
              autoPick={{
                state: 'counting',
                at: auto().at,
                minutes: 1,
                choices: [
                  {
                    questionId: '',
                    label: sourceText(props.spec.actions.find(({ id }) => id === auto().actionId)?.label ?? ''),
                  },
                ],
              }}
            />
          )}
        </Show>
      </Show>
    </UiBlockCard>
  );
};
