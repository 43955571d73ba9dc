/*
 * Checks that a template's role reads as its summary, and that other descriptions give their first
 * line, tidied and cut at the limit.
 */
import { expect, it } from 'vitest';
import { EMPTY_CHAT_DESCRIPTION_LIMIT, emptyChatDescription } from './empty-chat-description.ts';

const template = { role: 'You pay invoices.\nNever twice.', summary: 'Pays invoices' };

// The fifth case is one character over the limit; the cut ends on the space, which is trimmed
// before the ellipsis.
it.each([
  [` ${template.role} `, 'Pays invoices'],
  ['You pay invoices. Always on Friday.\nNever twice.', 'You pay invoices. Always on Friday.'],
  ['\tPays   invoices\tin time \n and more', 'Pays invoices in time'],
  ['\nsecond line', ''],
  [`${'a'.repeat(EMPTY_CHAT_DESCRIPTION_LIMIT - 1)} b`, `${'a'.repeat(EMPTY_CHAT_DESCRIPTION_LIMIT - 1)}…`],
  ['a'.repeat(EMPTY_CHAT_DESCRIPTION_LIMIT), 'a'.repeat(EMPTY_CHAT_DESCRIPTION_LIMIT)],
])('%j reads %j', (description, line) => {
  expect(emptyChatDescription(description, template)).toBe(line);
});
