import { type ComponentProps, createEffect, createMemo, on, splitProps } from 'solid-js';
import './alert.css';
import { cx } from './cx.ts';
import { type FailureReport, unknownFailure, useFailureObserver } from './failure-report.ts';

export type AlertTone = 'neutral' | 'accent' | 'success' | 'warning' | 'danger';

export interface AlertProps extends ComponentProps<'div'> {
  tone?: AlertTone | undefined;
  /** What went wrong, for the failure statistics; `false` when the same failure is reported elsewhere. */
  report?: FailureReport | false | undefined;
}

const severities: Partial<Record<AlertTone, 'error' | 'warning'>> = { danger: 'error', warning: 'warning' };

export const Alert = (props: AlertProps) => {
  const [own, rest] = splitProps(props, ['tone', 'report', 'class']);
  const observe = useFailureObserver();
  const tone = createMemo(() => own.tone ?? 'neutral');
  createEffect(
    on(tone, (shown) => {
      const severity = severities[shown];
      const report = own.report ?? unknownFailure;
      if (severity && report) observe({ ...report, severity, presentation: 'banner' });
    }),
  );
  return <div class={cx('tevu-alert', own.class)} data-tone={tone()} {...rest} />;
};

export const AlertIcon = (props: ComponentProps<'div'>) => (
  <div aria-hidden="true" {...props} class={cx('tevu-alert-icon', props.class)} />
);

export const AlertContent = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-alert-content', props.class)} />;

export const AlertTitle = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-alert-title', props.class)} />;

export const AlertDescription = (props: ComponentProps<'div'>) => (
  <div {...props} class={cx('tevu-alert-description', props.class)} />
);

export const AlertActions = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-alert-actions', props.class)} />;
