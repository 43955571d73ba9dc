import { scaleBand, scaleLinear } from 'd3-scale';
import { area, line, stack } from 'd3-shape';
import { createMemo, createSignal, createUniqueId, For, type JSX, onCleanup, onMount, Show } from 'solid-js';
import './chart.css';
import { ChartTooltipContent } from './chart-tooltip.tsx';
import { cx } from './cx.ts';
import { useText } from './text.tsx';

export interface ChartSize {
  readonly width: number;
  readonly height: number;
}

export interface ChartContainerProps {
  label: string;
  class?: string | undefined;
  /** Draws the chart in the size that there is, which changes while it stands. */
  children: (size: ChartSize) => JSX.Element;
}

/** A labelled place for a drawing that fills it. */
export const ChartContainer = (props: ChartContainerProps) => {
  const [size, setSize] = createSignal<ChartSize>({ width: 640, height: 300 });
  let frame!: HTMLElement;
  onMount(() => {
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = frame;
      if (width > 0 && height > 0) setSize({ width, height });
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(frame);
    onCleanup(() => observer.disconnect());
  });
  const live: ChartSize = {
    get width() {
      return size().width;
    },
    get height() {
      return size().height;
    },
  };
  return (
    <section ref={frame} class={cx('tevu-chart', props.class)} aria-label={props.label}>
      {props.children(live)}
    </section>
  );
};

export interface ChartSeries {
  readonly key: string;
  readonly name: string;
  /** A token, such as `var(--tevu-chart-series-codex)`. */
  readonly color: string;
}

export interface ChartPoint {
  readonly x: string;
  /** A value that is missing or null is a gap, not a zero. */
  readonly values: Readonly<Record<string, number | null | undefined>>;
}

export interface ChartProps {
  label: string;
  class?: string | undefined;
  kind?: 'bar' | 'line' | 'area' | undefined;
  points: readonly ChartPoint[];
  series: readonly ChartSeries[];
  formatValue?: ((value: number) => string) | undefined;
  formatX?: ((x: string) => string) | undefined;
  /** Shows the sum of all series in the tooltip. */
  total?: boolean | undefined;
}

const margin = { top: 8, right: 4, bottom: 22, left: 44 };
const labelWidth = 72;

interface Shape {
  readonly series: ChartSeries;
  /** One for each point: from where to where it reaches, or nothing in a gap. */
  readonly spans: readonly (readonly [from: number, to: number] | undefined)[];
}

/** Bars and areas stand on each other, lines each on the ground. */
const layOut = (points: readonly ChartPoint[], series: readonly ChartSeries[], stacked: boolean): readonly Shape[] => {
  const known = (point: ChartPoint | undefined, key: string) => typeof point?.values[key] === 'number';
  if (!stacked) {
    return series.map((one) => ({
      series: one,
      spans: points.map((point) => (known(point, one.key) ? [0, point.values[one.key] ?? 0] : undefined)),
    }));
  }
  const layers = stack<ChartPoint>()
    .keys(series.map(({ key }) => key))
    .value((point, key) => point.values[key] ?? 0)([...points]);
  return series.map((one, place) => ({
    series: one,
    spans: points.map((point, index) => {
      const span = layers[place]?.[index];
      return span && known(point, one.key) ? [span[0], span[1]] : undefined;
    }),
  }));
};

const Drawing = (props: ChartProps & { size: ChartSize; pointed: number | undefined; format: (value: number) => string }) => {
  const kind = () => props.kind ?? 'bar';
  const shapes = createMemo(() => layOut(props.points, props.series, kind() !== 'line'));
  const x = createMemo(() =>
    scaleBand(
      props.points.map((_, index) => index),
      [margin.left, props.size.width - margin.right],
    )
      .paddingInner(0.24)
      .paddingOuter(0.12),
  );
  const y = createMemo(() => {
    const ends = shapes().flatMap(({ spans }) => spans.flatMap((span) => span ?? []));
    return scaleLinear([Math.min(0, ...ends), Math.max(0, ...ends) || 1], [props.size.height - margin.bottom, margin.top]).nice(
      4,
    );
  });
  const centre = (index: number) => (x()(index) ?? 0) + x().bandwidth() / 2;
  const everyNth = () => Math.max(1, Math.ceil((props.points.length * labelWidth) / Math.max(1, props.size.width - margin.left)));

  const outline = (shape: Shape): string => {
    const spans = shape.spans.map((span, index) => ({ span, index }));
    const defined = ({ span }: { span: unknown }) => span !== undefined;
    const path =
      kind() === 'line'
        ? line<(typeof spans)[number]>(
            ({ index }) => centre(index),
            ({ span }) => y()(span?.[1] ?? 0),
          ).defined(defined)
        : area<(typeof spans)[number]>(
            ({ index }) => centre(index),
            ({ span }) => y()(span?.[0] ?? 0),
            ({ span }) => y()(span?.[1] ?? 0),
          ).defined(defined);
    return path(spans) ?? '';
  };

  return (
    <svg width={props.size.width} height={props.size.height} aria-hidden="true">
      <For each={y().ticks(4)}>
        {(tick) => (
          <>
            <line class="tevu-chart-grid" x1={margin.left} x2={props.size.width - margin.right} y1={y()(tick)} y2={y()(tick)} />
            <text x={margin.left - 8} y={y()(tick)} text-anchor="end" dominant-baseline="central">
              {props.format(tick)}
            </text>
          </>
        )}
      </For>
      <For each={props.points}>
        {(point, index) => (
          <Show when={index() % everyNth() === 0}>
            <text x={centre(index())} y={props.size.height - 4} text-anchor="middle">
              {props.formatX?.(point.x) ?? point.x}
            </text>
          </Show>
        )}
      </For>
      <Show when={props.pointed !== undefined}>
        <rect
          class="tevu-chart-pointed"
          x={(x()(props.pointed ?? 0) ?? 0) - (x().step() - x().bandwidth()) / 2}
          width={x().step()}
          y={margin.top}
          height={props.size.height - margin.top - margin.bottom}
        />
      </Show>
      <For each={shapes()}>
        {(shape) => (
          <Show
            when={kind() === 'bar'}
            fallback={
              <path
                class="tevu-chart-curve"
                data-kind={kind()}
                d={outline(shape)}
                style={{ '--tevu-chart-color': shape.series.color }}
              />
            }
          >
            <For each={shape.spans}>
              {(span, index) => (
                <Show when={span && span[0] !== span[1] && span}>
                  {(ends) => (
                    <rect
                      class="tevu-chart-bar"
                      x={x()(index())}
                      width={x().bandwidth()}
                      y={Math.min(y()(ends()[0]), y()(ends()[1]))}
                      height={Math.abs(y()(ends()[0]) - y()(ends()[1]))}
                      rx={Math.min(3, x().bandwidth() / 4)}
                      style={{ fill: shape.series.color }}
                    />
                  )}
                </Show>
              )}
            </For>
          </Show>
        )}
      </For>
    </svg>
  );
};

/**
 * Numbers over a row of days or names. The pointer and the arrow keys show the values of one place; screen readers find
 * them all in a table.
 */
export const Chart = (props: ChartProps) => {
  const text = useText();
  const tableId = createUniqueId();
  const [pointed, setPointed] = createSignal<number>();
  const format = (value: number) => props.formatValue?.(value) ?? text.format.number(value);
  const seriesOf = (key: string) => {
    const series = props.series.find((one) => one.key === key);
    return {
      name: series?.name ?? key,
      mark: <span class="tevu-chart-swatch" style={{ background: series?.color }} />,
    };
  };
  const point = (index: number) => setPointed(Math.max(0, Math.min(index, props.points.length - 1)));
  const place = (size: ChartSize) =>
    margin.left + (((pointed() ?? 0) + 0.5) / props.points.length) * (size.width - margin.left - margin.right);

  return (
    <ChartContainer label={props.label} class={props.class}>
      {(size) => (
        <>
          <div
            class="tevu-chart-drawing"
            role="img"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys read its values one by one.
            tabIndex={0}
            aria-label={props.label}
            aria-describedby={tableId}
            onPointerMove={(event) => {
              const inside = event.clientX - event.currentTarget.getBoundingClientRect().left - margin.left;
              point(Math.floor((inside / (size.width - margin.left - margin.right)) * props.points.length));
            }}
            onPointerLeave={() => setPointed(undefined)}
            onBlur={() => setPointed(undefined)}
            onKeyDown={(event) => {
              const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
              if (event.key === 'Escape') setPointed(undefined);
              if (!step) return;
              event.preventDefault();
              point((pointed() ?? (step > 0 ? -1 : props.points.length)) + step);
            }}
          >
            <Drawing {...props} size={size} pointed={pointed()} format={format} />
            <Show when={props.points[pointed() ?? -1]}>
              {(current) => (
                <div
                  class="tevu-chart-tooltip-place"
                  data-side={place(size) > size.width / 2 ? 'left' : 'right'}
                  style={{ left: `${place(size)}px` }}
                >
                  <ChartTooltipContent
                    active
                    label={props.formatX?.(current().x) ?? current().x}
                    payload={props.series.map(({ key }) => ({ dataKey: key, value: current().values[key] }))}
                    series={seriesOf}
                    total={props.total}
                    formatValue={format}
                  />
                </div>
              )}
            </Show>
          </div>
          <table id={tableId} class="tevu-visually-hidden">
            <thead>
              <tr>
                <td />
                <For each={props.series}>{(series) => <th scope="col">{series.name}</th>}</For>
              </tr>
            </thead>
            <tbody>
              <For each={props.points}>
                {(row) => (
                  <tr>
                    <th scope="row">{props.formatX?.(row.x) ?? row.x}</th>
                    <For each={props.series}>
                      {({ key }) => {
                        const value = () => row.values[key];
                        return <td>{typeof value() === 'number' ? format(value() as number) : ''}</td>;
                      }}
                    </For>
                  </tr>
                )}
              </For>
            </tbody>
          </table>
        </>
      )}
    </ChartContainer>
  );
};

/** Which colour is which series. */
export const ChartLegend = (props: { series: readonly ChartSeries[] }) => (
  <ul class="tevu-chart-legend">
    <For each={props.series}>
      {(series) => (
        <li>
          <span class="tevu-chart-swatch" style={{ background: series.color }} />
          {series.name}
        </li>
      )}
    </For>
  </ul>
);
