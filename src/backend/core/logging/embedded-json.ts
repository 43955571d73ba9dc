/** Payloads that a program wrote into a line of prose, where no text rule sees which value belongs to which key. */
import { hiddenMark } from './marks.ts';

/** Each start costs one walk to its end, so a hostile text may hold only so many. */
const MAX_EMBEDDED_SCANS = 100;

/** A bracket that may begin JSON: neither a mark of redaction nor "[the docs]" does. */
const PAYLOAD_START = /\{(?=\s*["}])|\[(?=\s*(?:["[{\]\d-]|true|false|null))/g;
const findPayloadStart = (text: string, from: number): number => {
  PAYLOAD_START.lastIndex = from;
  return PAYLOAD_START.exec(text)?.index ?? -1;
};

const JSON_START = /\{\s*"|\[\s*[{["]/y;
const startsLikeJson = (text: string, start: number): boolean => {
  JSON_START.lastIndex = start;
  return JSON_START.test(text);
};

/** The position after the bracket that closes the payload, or -1. Parsing decides whether the brackets are of one kind. */
const findBalancedEnd = (text: string, start: number): number => {
  let depth = 0;
  let inString = false;
  for (let index = start; index < text.length; index++) {
    const character = text[index];
    if (inString) {
      if (character === '\\') index++;
      else if (character === '"') inString = false;
    } else if (character === '"') inString = true;
    else if (character === '{' || character === '[') depth++;
    else if ((character === '}' || character === ']') && --depth === 0) return index + 1;
  }
  return -1;
};

/** A payload without secrets stays as it was written. */
const parseRedacted = (payload: string, redact: (value: unknown) => unknown): string | null => {
  try {
    const value: unknown = JSON.parse(payload);
    const redacted = JSON.stringify(redact(value));
    return redacted === JSON.stringify(value) ? payload : redacted;
  } catch {
    return null;
  }
};

/** Takes the secrets out of every payload. What looks like JSON and cannot be read is hidden. */
export const redactEmbeddedJson = (text: string, redact: (value: unknown) => unknown): string => {
  let result = '';
  let position = 0;
  for (let scans = 0; position < text.length; scans++) {
    const start = findPayloadStart(text, position);
    if (start === -1) break;
    result += text.slice(position, start);
    const looksLikeJson = startsLikeJson(text, start);
    const end = scans < MAX_EMBEDDED_SCANS ? findBalancedEnd(text, start) : -1;
    if (end === -1 && (looksLikeJson || scans === MAX_EMBEDDED_SCANS)) return result + hiddenMark(text.slice(start));
    const payload = text.slice(start, end === -1 ? start + 1 : end);
    const redacted = end === -1 ? payload : parseRedacted(payload, redact);
    if (redacted !== null || looksLikeJson) {
      result += redacted ?? hiddenMark(payload);
      position = start + payload.length;
    } else {
      result += text[start];
      position = start + 1;
    }
  }
  return result + text.slice(position);
};
