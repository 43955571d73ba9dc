import { expect, test } from 'vitest';
import { registerSecretValues } from './registered-secrets.ts';
import { maskStreamedText } from './streamed-text.ts';

test('a secret stays out of a streamed text, wherever the pieces are cut, and nothing else does', () => {
  registerSecretValues(['open sesame 4711', 'open-seas', 'abc, def, abc']);
  const text = 'Say "open sesame 4711" or "open sesame?", not open-seas, to open (abc, def, abc, de).';
  const masked = 'Say "[redacted]" or "open sesame?", not [redacted], to open ([redacted], de).';
  for (let size = 1; size <= text.length; size++) {
    let [all, held] = ['', ''];
    for (let start = 0; start < text.length; start += size) {
      const { shown, held: rest } = maskStreamedText(held + text.slice(start, start + size));
      all += shown;
      held = rest;
    }
    expect(all + held).toBe(masked);
  }
});
