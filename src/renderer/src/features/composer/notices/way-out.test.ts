import { sourceText } from '@tevu/i18n/source-text';
import { expect, it } from 'vitest';
import { wayOutOf } from './way-out.ts';

it.each([
  ['401 Unauthorized: the token is no longer valid', 'connect-provider'],
  [sourceText('error.provider.codexSignIn'), 'connect-provider'],
  [sourceText('error.provider.accountSignedOut', { provider: 'Codex' }), 'connect-provider'],
  [sourceText('error.provider.keyProviderRefused', { provider: 'DeepSeek' }), 'connect-provider'],
  [`${sourceText('error.provider.opencodeFreeLimit')}\nMore about it.`, 'other-model'],
  ['The model server did not answer.\nSign in to see why.', 'retry'],
])('%j leads to %s', (failure, wayOut) => {
  expect(wayOutOf(failure, true)).toBe(wayOut);
  expect(wayOutOf(failure, false)).toBe(wayOut === 'retry' ? null : wayOut);
});
