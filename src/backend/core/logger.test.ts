import { identifier, listing } from '@tevu/contracts/decoder-kit';
import * as fc from 'fast-check';
import { describe, expect, test, vi } from 'vitest';
import {
  addLineTee,
  countSecretMarks,
  createTevuLogger,
  redactOutputText,
  redactText,
  registerSecretValue,
  withoutHome,
} from './logger.ts';

const written = (log: (logger: ReturnType<typeof createTevuLogger>) => void): string[] => {
  const lines: string[] = [];
  log(createTevuLogger('test', (line) => lines.push(line), 'trace'));
  return lines.map((line) => line.replace(/^\S+Z /, ''));
};

import { logDroppedEntries } from './logging/dropped-entries.ts';

test('planted secrets are found in no line, however they are written', () => {
  const password = 'correct "horse" b\\ttery';
  const secrets = { apiKey: 'k3y-Zx81mmPq', cookie: 'sid=9f8e7d6c5b; theme=dark', token: 'tkn_55aa99cc' };
  registerSecretValue(password);
  const payload = JSON.stringify({ ...secrets, login: password });
  const lines = written((logger) => {
    logger.info(`Request failed: ${payload}`, secrets, { body: payload, nested: [{ text: JSON.stringify({ payload }) }] });
    logger.warn(payload, new Error(`Sign-in with ${password} failed`, { cause: { headers: { Host: secrets.token } } }));
    logger.error(`Cookie: ${secrets.cookie}\nGET /x?login=${encodeURIComponent(password)}&api_key=${secrets.apiKey}`);
    logger.debug(
      `Authorization: Bearer ${secrets.token}`,
      `escaped \\"token\\":\\"${secrets.token}\\" and cut {"token":"${secrets.token}`,
    );
  });
  expect(lines).toHaveLength(4);
  for (const part of ['k3y', '9f8e7d', 'dark', 'tkn_55', 'horse', 'ttery']) expect(lines.join('\n')).not.toContain(part);
});

test('a registered value never survives, whatever surrounds it', () => {
  const anyText = fc.string({ unit: 'binary-ascii', maxLength: 30 });
  fc.assert(
    fc.property(fc.string({ unit: 'grapheme', minLength: 8, maxLength: 40 }), anyText, anyText, (secret, before, after) => {
      registerSecretValue(secret);
      const text = before + secret + after;
      // A secret that is itself part of a mark, or made of blanks, cannot be told from the text around it.
      fc.pre(/\w{3}/.test(secret) && !'[redacted-label]'.includes(secret));
      expect(redactOutputText(text)).not.toContain(secret);
      expect(redactOutputText(JSON.stringify({ text }))).not.toContain(JSON.stringify(secret).slice(1, -1));
    }),
  );
});

describe('registered values', () => {
  registerSecretValue('swordfish-42');
  registerSecretValue('fish-42 and chips');
  registerSecretValue('pass123', { allowShort: true });
  registerSecretValue('x9', { allowShort: true });
  registerSecretValue('tooshrt');
  registerSecretValue('password');
  test.each([
    ['takes the whole token', 'id=xxswordfish-42yy.', 'id=[redacted].'],
    ['joins values that overlap', 'swordfish-42 and chips!', '[redacted]!'],
    ['finds a short value as a whole token only', 'x9 pass123 x99 pass1234', '[redacted] [redacted] x99 pass1234'],
    ['takes a short value only on demand', 'tooshrt', 'tooshrt'],
    ['knows a label that is a secret too', 'password=hunter2', '[redacted-label]=[redacted]'],
  ])('%s', (_rule, text, expected) => {
    expect(redactText(text)).toBe(expected);
    expect(redactText(expected)).toBe(expected);
  });
});

test.each([
  ['-----BEGIN EC PRIVATE KEY-----\nMHc\n-----END EC PRIVATE KEY----- rest', '[redacted] rest'],
  ['Set-Cookie: one="1"; two=2', 'Set-Cookie: [redacted]'],
  [`curl -H 'X-Api-Key: abc def' https://tevu.test`, `curl -H 'X-Api-Key: [redacted]' https://tevu.test`],
  ['sent Bearer abc.DEF-123', 'sent [redacted]'],
  ['a bearer certificate', 'a bearer certificate'],
  ['OPENAI_API_KEY=abc tokens: 15', 'OPENAI_API_KEY=[redacted] tokens: 15'],
  ['run --auth-token abc --verbose', 'run --auth-token [redacted] --verbose'],
  ['https://tevu.test/?code=123&page=2', 'https://tevu.test/?code=[redacted]&page=2'],
  ['postgres://tevu:pw@localhost/db', 'postgres://tevu:[redacted]@localhost/db'],
  ['key ghp_abcdefghijklmnopqrstuvwx', 'key [redacted]'],
  ['eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.c2ln', '[redacted]'],
  ['mail ada@tevu.test', 'mail [redacted-email]'],
  [
    'got {"a":{"headers":{"Host":"tenant","n":[1,"x"]}}} back',
    'got {"a":{"headers":{"Host":"[redacted]","n":[1,"[redacted]"]}}} back',
  ],
  ['got {"cookie":7,"model":"x"}', 'got {"cookie":"[redacted]","model":"x"}'],
  ['const login = (token: string) => {', 'const login = (token: string) => {'],
  ['- [ ] id { "id": 12345678901234567890 }', '- [ ] id { "id": 12345678901234567890 }'],
  ['see [the docs] {here}', 'see [the docs] {here}'],
  ['half {"a": 1', 'half [hidden: 7 characters]'],
])('redacts %j', (text, expected) => {
  expect(redactText(text)).toBe(expected);
  expect(redactText(expected)).toBe(expected);
});

test('output keeps its layout, and its marks can be counted', () => {
  const masked = redactOutputText('{\n  "token": "abc",\n  "mail": "ada@tevu.test"\n}\nAPI_KEY=x');
  expect(masked).toBe('{\n  "token": "[redacted]",\n  "mail": "ada@tevu.test"\n}\nAPI_KEY=[redacted]');
  expect(countSecretMarks(masked)).toBe(2);
});

test('a line holds the time, the level, the prefix and what was given', () => {
  const shared = { id: 1 };
  const unreadable = new Proxy(
    {},
    {
      ownKeys: () => {
        throw new Error('closed');
      },
    },
  );
  const lines = written((logger) => {
    logger.info('');
    logger.warn('Kept.', 'x'.repeat(8000));
    logger.warn('Cut.', 'x'.repeat(8001));
    logger.error({ one: shared, two: shared }, 12n, undefined, [undefined], unreadable);
  });
  expect(lines).toEqual([
    'INFO [test]',
    `WARN [test] Kept. ${'x'.repeat(8000)}`,
    `WARN [test] Cut. ${'x'.repeat(8000)}…`,
    'ERROR [test] {"one":{"id":1},"two":"[circular]"} "12n" undefined [null] "[unserializable]"',
  ]);
});

test('entries that decoders leave out are told with their number, never with what they held', () => {
  vi.useFakeTimers();
  const lines = written((logger) => {
    logDroppedEntries(logger);
    listing(identifier, 'agent').read(['a', '', 'b', 7, { token: 'x' }]);
    vi.runAllTimers();
  });
  vi.useRealTimers();
  expect(lines).toEqual(['WARN [test] Left out entries that could not be read. {"entry":"agent","count":3}']);
});

test('a logger keeps to its threshold, and tees hear every line until they stop', () => {
  const heard: string[] = [];
  const stop = addLineTee((prefix) => heard.push(prefix));
  const lines: string[] = [];
  const logger = createTevuLogger('quiet', (line) => lines.push(line), 'warn');
  logger.info('No.');
  logger.warn('Yes.');
  stop();
  logger.warn('Yes.');
  expect([lines.length, heard]).toEqual([2, ['quiet']]);
});

test.each([
  ['/home/ada/x and /home/ada', '/home/ada', '~/x and ~'],
  ['/home/adam/x', '/home/ada', '/home/adam/x'],
  [String.raw`"C:\\Users\\Ada\\x" C:\Users\Ada\y`, String.raw`C:\Users\Ada`, String.raw`"~\\x" ~\y`],
  ['/usr/bin', '/', '/usr/bin'],
])('withoutHome(%j)', (text, home, expected) => expect(withoutHome(text, home)).toBe(expected));
