import { expect, test } from 'vitest';
import { carryReference, classifyUserError, errorMessage, errorReference, safeReference } from './user-errors.ts';

const nested = (levels: number): unknown => {
  let failure: Error = new Error('EACCES: permission denied, open');
  for (let level = 0; level < levels; level++)
    failure = Object.assign(new Error('Wrapped.', { cause: failure }), { name: `Level${level}` });
  return failure;
};

test.each([
  [{ status: 404, code: 'not_found' }, 'http/404/not_found'],
  [{ status: 404, code: 'not found' }, 'http/404'],
  [{ reference: 'auth/timeout', status: 500 }, 'auth/timeout'],
  [{ reference: '../etc/passwd', code: 'ENOSPC' }, 'errno/ENOSPC'],
  [carryReference(Object.assign(new Error('The page is gone.'), { status: 410, code: 'gone' })), 'http/410/gone'],
  [new Error("ENOENT: no such file or directory, open '/home/ada/secret'"), 'errno/ENOENT'],
  ['net::ERR_CERT_DATE_INVALID', 'errno/ERR_CERT_DATE_INVALID'],
  [new Error('SQLITE_BUSY: database is locked'), 'errno/SQLITE_BUSY'],
  [new Error('HTTP 503: down'), 'http/503'],
  [new Error('4040 pages'), null],
  [new TypeError('fetch failed'), 'network/fetch'],
  [nested(3), 'errno/EACCES'],
  [nested(4), 'error/Level0'],
  [{ _tag: 'RosterFailed' }, 'error/RosterFailed'],
  [new Error('Something else.'), null],
  [undefined, null],
  [
    new Proxy(
      {},
      {
        get: () => {
          throw new Error('closed');
        },
      },
    ),
    null,
  ],
])('reference of case %#', (failure, expected) => {
  expect(errorReference(failure)).toBe(expected);
  if (expected !== null) expect(safeReference(expected)).toBe(expected);
});

test.each([
  [new Error('ENOENT: no such file'), 'not-found'],
  [new Error('connect ETIMEDOUT 10.0.0.1:443'), 'timeout'],
  [new Error('getaddrinfo ENOTFOUND tevu.test'), 'network'],
  [new Error('HTTP 401: denied', { cause: new Error('ENOSPC') }), 'auth'],
  [new Error('429: slow down'), 'rate-limit'],
  [new Error('HTTP 502: bad gateway'), 'service'],
  [new Error('You are not logged in.'), 'auth'],
  [new Error('Anything else.'), 'unknown'],
  [null, 'unknown'],
])('kind of case %#', (failure, expected) => expect(classifyUserError(failure)).toBe(expected));

test('a failure crosses to a page with its reference, which is not shown', () => {
  const crossed = carryReference(carryReference(new Error('The disk is full.', { cause: new Error('ENOSPC: no space left') })));
  expect([errorMessage(crossed, 'Fallback.'), errorReference(crossed)]).toEqual(['The disk is full.', 'errno/ENOSPC']);
  expect(errorMessage(carryReference(new Error('ENOSPC')), '')).toBe('ENOSPC');
  expect(errorMessage(new Error(''), 'Fallback.')).toBe('Fallback.');
});
