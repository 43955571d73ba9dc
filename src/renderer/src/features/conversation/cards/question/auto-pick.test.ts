/*
 * Checks the pure countdown rules: how the time left is rounded, which moments are worth speaking,
 * how soon one may follow another, and how a choice is taken out of its sentence. The current time
 * is a fixed number, so no timers are needed.
 */
import { expect, it } from 'vitest';
import {
  autoPickRemaining,
  autoPickSpeechKey,
  nextAutoPickSpeech,
  splitAutoPickChoice,
  stripRecommendedLabel,
} from './auto-pick.ts';

const now = Date.parse('2026-03-14T09:00:00Z');
const after = (ms: number): string => new Date(now + ms).toISOString();

// Minutes round up: 690,000 ms is 11.5 minutes and shows 12. At 60,001 ms it still shows 2
// minutes, yet speaks the last-minutes key; one millisecond less switches to 60 seconds and
// silence.
it.each([
  [690_000, 'minutes', 12, 'enter-12'],
  [270_000, 'minutes', 5, 'min-5'],
  [210_000, 'minutes', 4, 'enter-4'],
  [60_001, 'minutes', 2, 'min-1'],
  [60_000, 'seconds', 60, null],
  [200, 'seconds', 1, null],
  [0, 'choosing', 0, 'choosing'],
  [-5000, 'choosing', 0, 'choosing'],
])('%i ms before the deadline it shows %s %i and says %s', (left, unit, value, speech) => {
  expect(autoPickRemaining(after(left), now)).toEqual({ unit, value });
  expect(autoPickSpeechKey({ state: 'counting', waited: false, at: after(left), now })).toBe(speech);
});

it('shows that it chooses when the deadline is no time', () => {
  expect(autoPickRemaining('soon', now)).toEqual({ unit: 'choosing', value: 0 });
});

// One `enter-` key never follows another, however long the pause. Other changes wait a full
// minute, so 59,999 ms is silent and 60,000 ms speaks.
it.each([
  ['enter-9', 'enter-10', 600_000, null],
  ['min-5', 'min-5', 600_000, null],
  ['min-5', 'enter-6', 59_999, null],
  ['min-5', 'enter-6', 60_000, 'min-5'],
  ['enter-10', null, 0, 'enter-10'],
  [null, 'enter-6', 600_000, null],
] as const)('after %2$s it says %1$s %3$i ms later as %4$s', (nextKey, previousKey, pause, said) => {
  expect(nextAutoPickSpeech({ nextKey, previousKey, now: now + pause, lastAt: now })).toBe(said);
});

it('sets the choice apart from its sentence, without the mark of the agent', () => {
  expect(splitAutoPickChoice('In 2 min, \u0001 is \u0001.', 'Blue')).toEqual({
    before: 'In 2 min, ',
    choice: 'Blue',
    after: ' is \u0001.',
  });
  // A sentence without the mark still shows the choice, put at its end.
  expect(splitAutoPickChoice('Soon', 'Blue')).toEqual({ before: 'Soon', choice: 'Blue', after: '' });
  expect(['Blue (RECOMMENDED)', 'Blue ( Recommended ) ', '( recommended )'].map(stripRecommendedLabel)).toEqual([
    'Blue',
    'Blue',
    '( recommended )',
  ]);
});
