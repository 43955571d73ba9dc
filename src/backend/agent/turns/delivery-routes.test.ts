import { expect, test } from 'vitest';
import type { DeliveryContext } from '../../mailbox/views.ts';
import { DeliveryRoutes } from './delivery-routes.ts';
import { agentRecord } from './testing/scripted-turns.ts';

const ACCOUNT = 'a0123456789abcdef';
const claude = agentRecord('ann', { provider: 'claude' });
const codex = agentRecord('ann', { provider: 'codex' });
const admission = { accountId: 'default', revision: 3, admissionId: 'one' } as const;
const direct = (claudeRoute?: DeliveryContext['claudeRoute']) => ({ claudeRoute });
const admitted = (more: object = {}, rest: object = {}) => ({
  protectedClaude: { admission, hostRunId: 'this run', ...more },
  ...rest,
});

const OTHER_ACCOUNT = 'The Claude account changed before delivery.';
const OTHER_ROUTE = 'The Claude route changed after this message entered the queue.';
const NEW_SEND = 'This Claude delivery needs a new explicit send.';
const NO_ACCESS = 'You no longer have access';

/** The direct route of the account has the revision 3. */
test.each<[string, string | null, typeof claude | null, object | null]>([
  ['another provider', null, codex, direct()],
  ['the route that it was sent on', null, claude, direct({ accountId: 'default', revision: 3 })],
  ['a route that was set up anew', OTHER_ROUTE, claude, direct({ accountId: 'default', revision: 2 })],
  ['another account', OTHER_ROUTE, claude, direct({ accountId: ACCOUNT, revision: 3 })],
  ['a route that could not be read', OTHER_ROUTE, claude, direct(null)],
  ['an agent that was not on Claude then', OTHER_ROUTE, claude, direct()],
  ['an agent that has left Claude', OTHER_ROUTE, codex, direct({ accountId: 'default', revision: 3 })],
  ['no delivery in particular', null, claude, null],
  ['a deleted agent', 'The agent is no longer available.', null, null],
  ['an admission for now', null, claude, admitted()],
  ['an admission of an earlier run', NEW_SEND, claude, admitted({ hostRunId: 'an earlier run' })],
  ['an admission that was used', NEW_SEND, claude, admitted({ handedToSdk: true })],
  ['an admission for another account', NEW_SEND, claude, admitted({ admission: { ...admission, accountId: ACCOUNT } })],
  ['an admission that no longer holds', 'refused', claude, admitted({ admission: { ...admission, revision: 1 } })],
  ['a member who lost access', NO_ACCESS, claude, admitted({}, { senderMemberId: 'mia' })],
])('what becomes of a delivery: %s', (_case, refusal, agent, context) => {
  const routes = new DeliveryRoutes({
    agents: { list: () => (agent === null ? [] : [agent]) },
    mailbox: { protectedClaudeCanDispatch: () => true },
    claude: {
      directRevision: () => 3,
      assertPlainDelivery: () => {},
      assertSendAdmission: ({ revision }) => {
        if (revision !== 3) throw new Error('refused');
      },
      isRevoked: () => false,
    },
    hostRunId: 'this run',
    memberMayUse: () => false,
  });
  const delivery = { id: 'message' };
  const assert = () => routes.assertDelivery(agent ?? claude, context && ({ delivery, ...context } as DeliveryContext));
  if (refusal === null) expect(assert).not.toThrow();
  else expect(assert).toThrow(refusal);
  if (agent !== null) expect(() => routes.assertDelivery({ ...claude, providerAccountId: ACCOUNT }, null)).toThrow(OTHER_ACCOUNT);
});
