/** Grok also writes notes to its output, and calls that ask for no answer with an id that is null. */
import { Transform } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

const isId = (value: unknown): boolean => isString(value) || typeof value === 'number';

/** The line as the protocol's library may read it, or null for one that it must not see. */
export const grokInboundLine = (line: string): string | null => {
  const text = line.trim();
  let message: unknown;
  try {
    message = JSON.parse(text);
  } catch {
    return null;
  }
  if (Array.isArray(message)) return text;
  if (!isDynamicRecord(message)) return null;
  const hasId = isId(message.id);
  if (!isString(message.method)) return hasId ? text : null;
  if (hasId || !('id' in message)) return text;
  const { id: _id, ...notification } = message;
  return JSON.stringify(notification);
};

export const grokLineTransform = (filter: (line: string) => string | null): Transform => {
  const decoder = new StringDecoder('utf8');
  let held: string[] = [];
  const passed = (lines: readonly string[]): string =>
    lines
      .flatMap((line) => {
        const kept = filter(line);
        return kept === null ? [] : `${kept}\n`;
      })
      .join('');
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      const [first = '', ...rest] = decoder.write(chunk).split('\n');
      held.push(first);
      if (rest.length === 0) return done();
      const lines = [held.join(''), ...rest];
      held = [lines.pop() ?? ''];
      const text = passed(lines);
      done(null, text === '' ? undefined : text);
    },
    flush(done) {
      const last = held.join('') + decoder.end();
      const text = last === '' ? '' : passed([last]);
      done(null, text === '' ? undefined : text);
    },
  });
};
