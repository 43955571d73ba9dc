import { createEffect, createSignal, createUniqueId, For, Index, on, onMount, Show } from 'solid-js';
import './otp-input.css';
import { useText } from './text.tsx';

export interface OtpInputProps {
  value: string;
  /** How many characters the code has: six, when absent. */
  length?: number;
  /** Digits only. Other codes hold letters and digits, in capitals. */
  numeric?: boolean;
  masked?: boolean;
  /** "compact" fits the row to the width around it. */
  size?: 'default' | 'compact';
  /** What the code is, for screen readers. */
  label?: string;
  status?: 'idle' | 'verifying' | 'error' | 'success';
  errorMessage?: string | undefined;
  autofocus?: boolean;
  disabled?: boolean;
  onChange: (code: string) => void;
  /** Called whenever a change leaves no slot empty. */
  onComplete?: (code: string) => void;
}

/**
 * One slot for each character over a single text field, which takes the typing, pasting, autofill and composing. After
 * every event the field holds exactly the code.
 */
export const OtpInput = (props: OtpInputProps) => {
  const text = useText();
  const messageId = createUniqueId();
  const length = () => props.length ?? 6;
  const status = () => props.status ?? 'idle';
  const locked = () => (props.disabled ?? false) || status() === 'verifying';
  /** Where a wider gap parts the code into two halves. */
  const boundary = () => (length() >= 6 && length() % 2 === 0 ? length() / 2 : length());

  const clean = (input: string): string => input.toUpperCase().replace(props.numeric ? /[^0-9]/g : /[^0-9A-Z]/g, '');
  const slotsOf = (code: string): string[] => Array.from({ length: length() }, (_, index) => code[index] ?? '');

  const [slots, setSlots] = createSignal<readonly string[]>(slotsOf(clean(props.value)));
  const [active, setActive] = createSignal(Math.min(clean(props.value).length, length() - 1));
  const [focused, setFocused] = createSignal(false);
  const code = () => slots().join('');
  let composing = false;
  let completeAfterComposition = false;
  let field!: HTMLInputElement;
  let row!: HTMLDivElement;

  const moveTo = (index: number) => setActive(Math.max(0, Math.min(index, length() - 1)));

  const commit = (next: readonly string[]): void => {
    const before = code();
    setSlots(next);
    props.onChange(code());
    if (code() === before) return;
    const complete = next.every(Boolean);
    if (composing) {
      completeAfterComposition = complete;
    } else if (complete) {
      props.onComplete?.(code());
      field.focus({ preventScroll: true });
    }
  };
  const insert = (input: string, from = active()): void => {
    const characters = [...clean(input)].slice(0, length() - from);
    if (characters.length === 0) return;
    commit(slots().map((slot, index) => characters[index - from] ?? slot));
    moveTo(from + characters.length);
  };
  const rebuild = (input: string): void => {
    const next = clean(input).slice(0, length());
    commit(slotsOf(next));
    moveTo(next.length);
  };
  const clear = (index: number): void => commit(slots().map((slot, place) => (place === index ? '' : slot)));
  /** Takes the active character, else the one before it. */
  const deleteBackwards = (): void => {
    if (!slots()[active()]) moveTo(active() - 1);
    clear(active());
  };

  createEffect(
    on(
      () => [props.value, length()] as const,
      ([value]) => {
        if (value === code() && slots().length === length()) return;
        const next = clean(value);
        setSlots(slotsOf(next));
        moveTo(next.length);
      },
      { defer: true },
    ),
  );
  createEffect(() => {
    field.value = code();
  });
  onMount(() => props.autofocus && field.focus());

  const onKeyDown = (event: KeyboardEvent): void => {
    if (event.key === 'Tab') return;
    if (locked()) event.preventDefault();
    if (locked() || event.metaKey || event.ctrlKey || event.altKey) return;
    const keys: Record<string, () => void> = {
      Backspace: deleteBackwards,
      Delete: () => clear(active()),
      ArrowLeft: () => moveTo(active() - 1),
      ArrowRight: () => moveTo(active() + 1),
      Home: () => moveTo(0),
      End: () => moveTo(length() - 1),
    };
    const action = keys[event.key] ?? (event.key.length === 1 && clean(event.key) ? () => insert(event.key) : undefined);
    if (!action) return;
    event.preventDefault();
    action();
  };

  const onInput = (event: InputEvent): void => {
    if (!locked()) {
      const input = clean(event.data ?? '');
      if (event.inputType === 'insertText' && !composing && input.length === 1) insert(input);
      else if (event.inputType === 'deleteContentBackward') deleteBackwards();
      else rebuild(input.length === length() ? input : field.value);
    }
    field.value = code();
  };

  const onCompositionEnd = (): void => {
    composing = false;
    const complete = completeAfterComposition;
    completeAfterComposition = false;
    if (!locked()) {
      const typed = clean(field.value);
      if (typed !== code()) rebuild(typed);
      else if (complete && typed.length === length()) props.onComplete?.(typed);
    }
    field.value = code();
  };

  /** The field lies over the slots, so the nearest one is meant. */
  const onPointerDown = (event: PointerEvent): void => {
    event.preventDefault();
    if (!locked()) {
      const distances = [...row.querySelectorAll('[data-otp-index]')].map((slot) => {
        const { left, width } = slot.getBoundingClientRect();
        return Math.abs(left + width / 2 - event.clientX);
      });
      moveTo(distances.indexOf(Math.min(...distances)));
    }
    field.focus({ preventScroll: true });
  };

  return (
    <div class="tevu-otp" data-size={props.size ?? 'default'} data-status={status()}>
      <div class="tevu-otp-field">
        <input
          ref={field}
          type="text"
          inputmode={props.numeric ? 'numeric' : 'text'}
          autocomplete="one-time-code"
          autocapitalize="characters"
          spellcheck={false}
          aria-label={props.label}
          aria-invalid={status() === 'error'}
          aria-describedby={messageId}
          aria-busy={status() === 'verifying'}
          disabled={props.disabled}
          onKeyDown={onKeyDown}
          onInput={onInput}
          onCompositionStart={() => {
            composing = true;
          }}
          onCompositionEnd={onCompositionEnd}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
          onPointerDown={onPointerDown}
        />
        <div
          ref={row}
          class="tevu-otp-slots"
          aria-hidden="true"
          style={{
            '--otp-length': length(),
            '--otp-active-index': active(),
            '--otp-group-offset': active() >= boundary() ? 'var(--otp-group-gap)' : '0px',
          }}
        >
          <Index each={slots()}>
            {(character, index) => (
              <span
                class="tevu-otp-slot"
                data-otp-index={index}
                data-filled={character() ? 'true' : undefined}
                data-active={focused() && index === active() ? 'true' : undefined}
                data-group-start={index === boundary() ? 'true' : undefined}
              >
                <Show when={focused() && index === active() && status() !== 'success'}>
                  <span class="tevu-otp-caret" data-trailing={character() ? 'true' : undefined} />
                </Show>
                {/* A new element for each new character: it comes in once. */}
                <For each={character() ? [character()] : []}>
                  {(shown) => <span class="tevu-otp-character">{props.masked ? '•' : shown}</span>}
                </For>
              </span>
            )}
          </Index>
          <span class="tevu-otp-ring" data-visible={focused() ? 'true' : undefined} />
        </div>
      </div>
      <div id={messageId} class="tevu-otp-message" role="status">
        <Show when={status() === 'error'}>{props.errorMessage}</Show>
        <Show when={status() === 'success'}>
          <svg viewBox="0 0 24 24" role="img" aria-label={text.t('common.done')}>
            <path d="m5 12.5 4.5 4.5L19 7" pathLength="1" />
          </svg>
        </Show>
      </div>
    </div>
  );
};
