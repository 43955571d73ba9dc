import { Switch as KobalteSwitch } from '@kobalte/core/switch';
import { createSignal, createUniqueId, type JSX, Show, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { useField } from './field.tsx';
import './switch.css';
import { SwitchMotionThumb } from './switch-thumb.tsx';

/** Pixels that the pointer travels before a press on the switch counts as a drag. */
export const SWITCH_DRAG_THRESHOLD_PX = 3;

export interface SwitchProps extends Omit<JSX.HTMLAttributes<HTMLDivElement>, 'onChange' | 'children' | 'ref'> {
  checked?: boolean | undefined;
  defaultChecked?: boolean | undefined;
  onChange?: ((isChecked: boolean) => void) | undefined;
  /** 24 by 14 px, or 36 by 20 px where the switch is what a place is about. */
  size?: 'sm' | 'lg' | undefined;
  disabled?: boolean | undefined;
  readOnly?: boolean | undefined;
  required?: boolean | undefined;
  name?: string | undefined;
  value?: string | undefined;
  validationState?: 'valid' | 'invalid' | undefined;
}

const inputKeys = ['id', 'aria-label', 'aria-labelledby', 'aria-describedby'] as const;

export const Switch = (props: SwitchProps) => {
  const [input, own, rest] = splitProps(props, inputKeys, ['size', 'class']);
  const field = useField();
  const [isPointerFocus, setPointerFocus] = createSignal(false);
  const [dragProgress, setDragProgress] = createSignal<number>();
  let native!: HTMLInputElement;
  let startX = 0;
  let wasDragged = false;

  const press = (event: PointerEvent & { currentTarget: HTMLElement }): void => {
    if (native.disabled || event.button !== 0) return;
    setPointerFocus(true);
    startX = event.clientX;
    wasDragged = false;
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  const drag = (event: PointerEvent & { currentTarget: HTMLElement }): void => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
    const distance = event.clientX - startX;
    if (!wasDragged && Math.abs(distance) < SWITCH_DRAG_THRESHOLD_PX) return;
    wasDragged = true;
    const { width, height } = event.currentTarget.getBoundingClientRect();
    setDragProgress(Math.min(1, Math.max(0, (native.checked ? 1 : 0) + distance / (width - height))));
  };
  const toggle = (): void => {
    native.click();
    native.focus({ preventScroll: true });
  };
  const release = (): void => {
    const progress = dragProgress();
    setDragProgress(undefined);
    if (progress !== undefined && progress >= 0.5 !== native.checked) toggle();
  };

  return (
    <KobalteSwitch
      data-slot="switch"
      data-size={own.size ?? 'sm'}
      data-pointer-focus={isPointerFocus() ? '' : undefined}
      data-sound-toggle=""
      {...rest}
      class={cx('tevu-switch', own.class)}
    >
      {(state) => (
        <>
          <KobalteSwitch.Input
            ref={(element: HTMLInputElement) => {
              native = element;
            }}
            id={input.id ?? field?.controlId}
            class="tevu-switch-input"
            data-slot="switch-input"
            aria-label={input['aria-label']}
            aria-labelledby={input['aria-labelledby']}
            aria-describedby={input['aria-describedby'] ?? field?.describedBy}
            onKeyDown={() => setPointerFocus(false)}
            onBlur={() => setPointerFocus(false)}
          />
          {/* The input beside it takes the keys and speaks for the switch. */}
          {/* biome-ignore lint/a11y/noStaticElementInteractions: see above */}
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
          <div
            class="tevu-switch-control"
            data-dragging={dragProgress() === undefined ? undefined : ''}
            onPointerDown={press}
            onPointerMove={drag}
            onPointerUp={release}
            onPointerCancel={() => setDragProgress(undefined)}
            onClick={() => {
              if (!wasDragged) toggle();
            }}
          >
            <SwitchMotionThumb checked={() => state.checked()} dragProgress={dragProgress} />
          </div>
        </>
      )}
    </KobalteSwitch>
  );
};

export interface SwitchFieldProps extends SwitchProps {
  label: JSX.Element;
  description?: JSX.Element;
  /** An icon or a picture at the start of the row. */
  media?: JSX.Element;
  switchClass?: string | undefined;
}

/** A row with a switch at its end. A press on its words turns the switch too. */
export const SwitchField = (props: SwitchFieldProps) => {
  const [own, rest] = splitProps(props, ['label', 'description', 'media', 'id', 'switchClass', 'class']);
  const generatedId = `switch-field-${createUniqueId()}`;
  const id = () => own.id ?? generatedId;
  return (
    <div class={cx('tevu-switch-field', own.class)}>
      <Show when={own.media}>
        <span class="tevu-switch-media" aria-hidden="true">
          {own.media}
        </span>
      </Show>
      <div class="tevu-switch-copy">
        {/* The press neither moves the focus nor marks the text. */}
        <label class="tevu-switch-label" for={id()} onPointerDown={(event) => event.preventDefault()}>
          {own.label}
        </label>
        <Show when={own.description}>
          <div id={`${id()}-description`} class="tevu-switch-description">
            {own.description}
          </div>
        </Show>
      </div>
      <Switch
        {...rest}
        id={id()}
        class={own.switchClass}
        aria-describedby={own.description ? `${id()}-description` : undefined}
      />
    </div>
  );
};
