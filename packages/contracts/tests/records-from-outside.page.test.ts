/*
 * Runs each row of the shared list through its reader and compares the verdicts.
 */
import { expect, test } from 'vitest';
import { expectedVerdict, recordsFromOutside, verdictOn } from './records-from-outside.ts';

test.each(recordsFromOutside)('a page judges %s', (_name, read, json, verdict) => {
  expect(verdictOn(read, json)).toEqual(expectedVerdict(verdict));
});
