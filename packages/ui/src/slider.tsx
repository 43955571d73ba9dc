import { Slider as KobalteSlider } from '@kobalte/core/slider';
import { type JSX, onCleanup, Show } from 'solid-js';
import { cx } from './cx.ts';
import './slider.css';

/** The keys that move the thumb of a slider. */
export const SLIDER_STEP_KEYS: readonly string[] = [
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
  'Home',
  'End',
  'PageUp',
  'PageDown',
];

export interface SeekSliderProps {
  /** Where the playback is. */
  value: number;
  /** How long it is. */
  maxValue: number;
  step?: number | undefined;
  disabled?: boolean | undefined;
  label: string;
  formatValue: (value: number) => string;
  /** Called while the person seeks, never while playback moves on. */
  onChange?: ((value: number) => void) | undefined;
  /** Called once as they let go. */
  onChangeEnd: (value: number) => void;
  /** The picture of the sound or film. */
  children?: JSX.Element;
  class?: string | undefined;
}

export const SeekSlider = (props: SeekSliderProps) => {
  let isSeeking = false;
  let lastValue = 0;
  let wasReported = false;

  const start = (): void => {
    isSeeking = true;
    lastValue = props.value;
  };
  const end = (value: number): void => {
    if (!isSeeking) return;
    isSeeking = false;
    props.onChangeEnd(value);
  };
  const letGo = (): void => end(lastValue);
  const startByPointer = (): void => {
    if (props.disabled) return;
    start();
    document.addEventListener('pointerup', letGo, { once: true });
  };
  onCleanup(() => document.removeEventListener('pointerup', letGo));

  /** Kobalte reports one move several times over. */
  const change = ([value = props.value]: number[]): void => {
    if (!isSeeking) return;
    lastValue = value;
    if (wasReported) return;
    wasReported = true;
    queueMicrotask(() => {
      wasReported = false;
    });
    props.onChange?.(value);
  };
  const percentage = () => (props.maxValue > 0 ? (props.value / props.maxValue) * 100 : 0);

  return (
    <KobalteSlider
      class={cx('tevu-seek-slider', props.class)}
      data-slot="seek-slider"
      value={[props.value]}
      minValue={0}
      maxValue={Math.max(0, props.maxValue)}
      step={props.step ?? 1}
      disabled={props.disabled ?? false}
      getValueLabel={({ values }) => props.formatValue(values[0] ?? props.value)}
      onChange={change}
      onChangeEnd={([value = props.value]) => end(value)}
    >
      <KobalteSlider.Track class="tevu-seek-slider-track">
        <span class="tevu-seek-slider-picture" onPointerDown={startByPointer}>
          {props.children}
        </span>
        <KobalteSlider.Thumb
          class="tevu-seek-slider-thumb"
          style={{ left: `${percentage()}%` }}
          aria-label={props.label}
          aria-valuetext={props.formatValue(props.value)}
          aria-disabled={props.disabled ? 'true' : undefined}
          onPointerDown={startByPointer}
          onKeyDown={(event: KeyboardEvent) => {
            if (SLIDER_STEP_KEYS.includes(event.key) && !props.disabled) start();
          }}
          onKeyUp={(event: KeyboardEvent) => {
            if (SLIDER_STEP_KEYS.includes(event.key)) end(props.value);
          }}
        />
      </KobalteSlider.Track>
    </KobalteSlider>
  );
};

export interface SliderFieldProps {
  label: string;
  description?: JSX.Element;
  value: number;
  minValue?: number | undefined;
  maxValue?: number | undefined;
  step?: number | undefined;
  disabled?: boolean | undefined;
  /** The value as a person reads it. */
  formatValue?: ((value: number) => string) | undefined;
  onChange: (value: number) => void;
  /** Called once as the person lets go. */
  onChangeEnd?: ((value: number) => void) | undefined;
  class?: string | undefined;
}

/** A slider under its name and its value. */
export const SliderField = (props: SliderFieldProps) => {
  const text = (value: number) => props.formatValue?.(value) ?? String(value);
  return (
    <KobalteSlider
      class={cx('tevu-slider-field', props.class)}
      data-slot="slider-field"
      aria-disabled={props.disabled ? 'true' : undefined}
      value={[props.value]}
      minValue={props.minValue ?? 0}
      maxValue={props.maxValue ?? 100}
      step={props.step ?? 1}
      disabled={props.disabled ?? false}
      getValueLabel={({ values }) => text(values[0] ?? props.value)}
      onChange={([value]) => value !== undefined && props.onChange(value)}
      onChangeEnd={([value]) => value !== undefined && props.onChangeEnd?.(value)}
    >
      <div class="tevu-slider-header">
        <KobalteSlider.Label>{props.label}</KobalteSlider.Label>
        <KobalteSlider.ValueLabel class="tevu-slider-value" />
      </div>
      <Show when={props.description}>
        <KobalteSlider.Description class="tevu-slider-description">{props.description}</KobalteSlider.Description>
      </Show>
      <KobalteSlider.Track class="tevu-slider-track">
        <KobalteSlider.Fill class="tevu-slider-fill" />
        <KobalteSlider.Thumb class="tevu-slider-thumb" aria-valuetext={text(props.value)} />
      </KobalteSlider.Track>
    </KobalteSlider>
  );
};
