/*
 * Checks that `decodeText` finds the same text in UTF-8, UTF-16 and Windows 1252 bytes.
 */
import { expect, test } from 'vitest';
import { decodeText } from '../src/text-encoding.ts';

const utf16 = (text: string, mark = ''): Buffer => Buffer.from(mark + text, 'utf16le');

test.each([
  ['UTF-8', Buffer.from('Größe: 5 €')],
  ['UTF-8 with its mark', Buffer.from('\uFEFFGröße: 5 €')],
  ['UTF-16', utf16('Größe: 5 €', '\uFEFF')],
  ['UTF-16, the other way round', utf16('Größe: 5 €', '\uFEFF').swap16()],
  ['UTF-16 without a mark', utf16('Größe: 5 €')],
  ['Windows 1252', Buffer.from([0x47, 0x72, 0xf6, 0xdf, 0x65, 0x3a, 0x20, 0x35, 0x20, 0x80])],
])('%s is read', (_name, bytes) => expect(decodeText(bytes)).toBe('Größe: 5 €'));

test('a start that ends within a letter stays UTF-8', () => {
  // The euro sign takes three bytes in UTF-8. Without the last one, the two that remain read as a
  // single replacement character, and the letters before it must stay intact.
  expect(decodeText(Buffer.from('Größe €').subarray(0, -1))).toBe('Größe \uFFFD');
});
