import { Progress as KobalteProgress } from '@kobalte/core/progress';
import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './progress.css';

export type ProgressProps = ComponentProps<typeof KobalteProgress>;

export const Progress = (props: ProgressProps) => {
  const [own, rest] = splitProps(props, ['class']);
  return (
    <KobalteProgress class={cx('tevu-progress', own.class)} data-slot="progress" {...rest}>
      <KobalteProgress.Track class="tevu-progress-track" data-slot="progress-track">
        <KobalteProgress.Fill class="tevu-progress-fill" data-slot="progress-fill" />
      </KobalteProgress.Track>
    </KobalteProgress>
  );
};
