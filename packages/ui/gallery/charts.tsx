/*
 * Draws the same made-up spending as bars, lines and areas, plus a chart without points. The
 * shared data lets the kinds be compared directly, including how each one treats a zero and a
 * missing value.
 */
import { Chart, ChartLegend, type ChartPoint } from '@tevu/ui/chart.tsx';
import { Specimen } from './frame/specimen.tsx';

const series = [
  { key: 'codex', name: 'Codex', color: 'var(--tevu-chart-series-codex)' },
  { key: 'claude', name: 'Claude', color: 'var(--tevu-chart-series-claude)' },
  { key: 'grok', name: 'Grok', color: 'var(--tevu-chart-series-grok)' },
];

/**
 * Plain arithmetic instead of random numbers keeps the pictures the same on every load. Day index
 * 5, `Mar 6`, gives codex 20 + 185 % 60 = 25, claude null and grok 55 % 18 = 1. Null is a gap,
 * while grok's 0 on every third day is a real value.
 */
const days: readonly ChartPoint[] = Array.from({ length: 14 }, (_, day) => ({
  x: `Mar ${day + 1}`,
  values: {
    codex: 20 + ((day * 37) % 60),
    claude: day === 5 ? null : 10 + ((day * 53) % 45),
    grok: day % 3 === 0 ? 0 : (day * 11) % 18,
  },
}));

const dollars = (value: number) => `$${value}`;

export default () => (
  <>
    <Specimen title="Bars">
      <Chart label="Spent per day" points={days} series={series} formatValue={dollars} total />
      <ChartLegend series={series} />
    </Specimen>
    <Specimen title="Lines, one with a gap">
      <Chart label="Spent per day, as lines" kind="line" points={days} series={series} formatValue={dollars} />
    </Specimen>
    <Specimen title="Areas">
      <Chart label="Spent per day, as areas" kind="area" points={days} series={series} formatValue={dollars} />
    </Specimen>
    <Specimen title="Nothing yet">
      <Chart label="Agents" points={[]} series={series.slice(0, 1)} />
    </Specimen>
  </>
);
