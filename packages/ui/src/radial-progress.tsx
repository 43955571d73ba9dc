import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './progress.css';

export interface RadialProgressProps extends ComponentProps<'span'> {
  /** From 0 to 100. */
  value: number;
  tone?: 'accent' | 'warning' | 'danger' | undefined;
}

/** A ring that fills. Without a name of its own it is decoration. */
export const RadialProgress = (props: RadialProgressProps) => {
  const [own, rest] = splitProps(props, ['value', 'tone', 'class']);
  const value = () => Math.min(100, Math.max(0, own.value)) || 0;
  const meaning = () =>
    rest['aria-label'] || rest['aria-labelledby']
      ? ({ role: 'progressbar', 'aria-valuenow': Math.round(value()), 'aria-valuemin': 0, 'aria-valuemax': 100 } as const)
      : ({ 'aria-hidden': 'true' } as const);
  return (
    <span class={cx('tevu-radial-progress', own.class)} data-tone={own.tone ?? 'accent'} {...meaning()} {...rest}>
      <svg viewBox="0 0 20 20" aria-hidden="true">
        <circle class="tevu-radial-progress-track" cx="10" cy="10" r="8" />
        <circle
          class="tevu-radial-progress-fill"
          cx="10"
          cy="10"
          r="8"
          pathLength="100"
          stroke-dasharray={`${value()} 100`}
          opacity={value() === 0 ? 0 : 1}
        />
      </svg>
    </span>
  );
};
