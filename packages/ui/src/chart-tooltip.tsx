import { For, type JSX, Show } from 'solid-js';
import './chart.css';
import { useText } from './text.tsx';

/** What a chart hands its tooltip for each series at the pointed place. */
export interface ChartTooltipEntry {
  readonly value?: unknown;
  readonly dataKey?: string | number | undefined;
  readonly name?: string | number | undefined;
}

export interface ChartTooltipContentProps {
  active?: boolean | undefined;
  payload?: readonly ChartTooltipEntry[] | undefined;
  /** What all values belong to, such as a day. */
  label?: JSX.Element;
  series?: ((key: string) => { readonly mark: JSX.Element; readonly name: string }) | undefined;
  /** Adds the sum when there is more than one value. */
  total?: boolean | undefined;
  formatValue: (value: number) => string;
}

/** The values at one place of a chart, the largest first. */
export const ChartTooltipContent = (props: ChartTooltipContentProps) => {
  const { t } = useText();
  const rows = () =>
    (props.payload ?? [])
      .flatMap(({ value, dataKey, name }) => (typeof value === 'number' ? [{ key: String(dataKey ?? name ?? ''), value }] : []))
      .sort((a, b) => b.value - a.value);
  const sum = () => rows().reduce((total, { value }) => total + value, 0);
  return (
    <Show when={props.active && props.payload?.length}>
      <div class="tevu-chart-tooltip" role="tooltip">
        <strong>{props.label}</strong>
        <For each={rows()}>
          {(row) => (
            <Show when={props.series?.(row.key)} fallback={<div>{props.formatValue(row.value)}</div>}>
              {(series) => (
                <div class="tevu-chart-tooltip-row">
                  <span class="tevu-chart-tooltip-mark">{series().mark}</span>
                  <span>{series().name}</span>
                  <span class="tevu-chart-tooltip-value">{props.formatValue(row.value)}</span>
                </div>
              )}
            </Show>
          )}
        </For>
        <Show when={props.total && rows().length > 1}>
          <div class="tevu-chart-tooltip-row tevu-chart-tooltip-total">
            <span class="tevu-chart-tooltip-mark" />
            <span>{t('app.chart.total')}</span>
            <span class="tevu-chart-tooltip-value">{props.formatValue(sum())}</span>
          </div>
        </Show>
      </div>
    </Show>
  );
};
