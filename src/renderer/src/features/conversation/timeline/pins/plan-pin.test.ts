/*
 * Checks when a pin moves to the newest plan, when only the older plan is unpinned because the
 * newest is pinned already, and when null tells that there is nothing to change.
 */
import { expect, it } from 'vitest';
import { planPinReplacement } from './plan-pin.ts';

const [first, second] = [
  { id: 'first', preview: 'Read the log' },
  { id: 'second', preview: 'Write the fix' },
] as const;

it.each([
  { pins: ['first', 'words'], plans: [first, second], expected: { unpinIds: ['first'], pin: second } },
  { pins: ['first', 'second'], plans: [first, second], expected: { unpinIds: ['first'] } },
  { pins: ['second'], plans: [first, second], expected: null },
  { pins: ['words'], plans: [first, second], expected: null },
  { pins: ['first'], plans: [], expected: null },
])('pins $pins of plans $plans.length become $expected', ({ pins, plans, expected }) =>
  expect(planPinReplacement(pins, plans)).toEqual(expected),
);
