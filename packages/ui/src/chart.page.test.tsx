import { render } from 'solid-js/web';
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { Chart } from './chart.tsx';
import { ChartTooltipContent } from './chart-tooltip.tsx';

let dispose = () => {};
afterEach(() => dispose());

test.each([
  { values: [3, 10, 7], shown: 'Day10 c7 b3 aTotal20' },
  { values: [3, null, undefined], shown: 'Day3 a' },
  { values: [null], shown: 'Day' },
])('a tooltip orders $values', ({ values, shown }) => {
  const names = ['a', 'c', 'b'];
  dispose = render(
    () => (
      <ChartTooltipContent
        active
        total
        label="Day"
        payload={values.map((value, index) => ({ value, name: names[index] }))}
        series={(key) => ({ mark: '', name: key })}
        formatValue={String}
      />
    ),
    document.body,
  );
  const rows = [...(document.querySelector('[role="tooltip"]')?.children ?? [])].map((row) =>
    row.matches('.tevu-chart-tooltip-row:not(.tevu-chart-tooltip-total)')
      ? `${row.children[2]?.textContent} ${row.children[1]?.textContent}`
      : row.textContent,
  );
  expect(rows.join('')).toBe(shown);
});

test('the arrow keys read a chart, and a gap is not a zero', async () => {
  dispose = render(
    () => (
      <Chart
        label="Tokens"
        kind="line"
        points={[
          { x: 'Mon', values: { codex: 4, claude: null } },
          { x: 'Tue', values: { codex: 0, claude: 9 } },
        ]}
        series={[
          { key: 'codex', name: 'Codex', color: 'red' },
          { key: 'claude', name: 'Claude', color: 'blue' },
        ]}
      />
    ),
    document.body,
  );
  const drawing = page.getByRole('img', { name: 'Tokens' }).element() as HTMLElement;
  drawing.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(page.getByRole('tooltip').element()).toHaveTextContent('MonCodex4');
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(page.getByRole('tooltip').element()).toHaveTextContent('TueClaude9Codex0');
  await userEvent.keyboard('{Escape}');
  expect(page.getByRole('tooltip').query()).toBeNull();
  expect([...document.querySelectorAll('tbody td')].map((cell) => cell.textContent)).toEqual(['4', '', '0', '9']);
});
