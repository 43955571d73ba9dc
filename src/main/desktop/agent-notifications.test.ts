import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { ServerSummary } from '@tevu/contracts/servers';
import { translateFor } from '@tevu/i18n/translate-for';
import type { ShownNotification } from '@tevu/shell/notifications';
import { expect, test } from 'vitest';
import { plainPreview } from './agent-notification.ts';
import { AgentNotifications } from './agent-notifications.ts';

const place = { agentId: 'ann', threadId: 'chat', turnId: 'turn' };
const approval = (requestId: string): AgentEvent =>
  ({ type: 'approval', approval: { ...place, requestId, kind: 'command', command: 'rm secret', reason: null } }) as never;
const answered = (requestId: string): AgentEvent => ({
  type: 'agent-input-resolved',
  kind: 'approval',
  requestId,
  agentId: 'ann',
});
const done: AgentEvent = { type: 'turn-completed', ...place, status: 'completed', origin: 'user', quiet: false } as never;
const limit: AgentEvent = { type: 'usage-limit-reached', agentId: 'ann', provider: 'codex', agentCount: 2, resetsAt: null };

/** A desktop on which notifications appear when the test says so. */
const createDesktop = () => {
  const state = {
    level: 'all' as ServerSummary['notificationLevel'],
    muted: false,
    focused: false,
    preview: true,
    agentNotifies: true,
  };
  const visible: string[] = [];
  let appearing = Promise.resolve();
  const notifications = new AgentNotifications({
    show: async ({ title, body }) => {
      await appearing;
      const text = `${title}: ${body}`;
      visible.push(text);
      const close = async () => void visible.splice(visible.indexOf(text), 1);
      return { onClicked: () => () => {}, onClosed: () => () => {}, close } as unknown as ShownNotification;
    },
    preference: () => ({ desktopNotifications: true, messagePreview: state.preview }),
    server: () => ({ notificationLevel: state.level, notificationsMuted: state.muted }) as ServerSummary,
    agents: () => [{ id: 'ann', name: 'Ann', threadId: 'chat', notifications: state.agentNotifies } as AgentSummary],
    turnAnswer: () => '## All **done**',
    isFocused: () => state.focused,
    redact: (text) => text.replace('secret', '***'),
    translate: translateFor('en'),
    providerName: () => 'Codex',
    formatReset: String,
    onOpened: () => {},
  });
  return {
    state,
    visible,
    notifications,
    hold: () => {
      const { promise, resolve } = Promise.withResolvers<void>();
      appearing = promise;
      return resolve;
    },
  };
};

test('a request shows until it is answered, also when the answer comes first', async () => {
  const { hold, notifications, visible } = createDesktop();
  await notifications.notify('local', approval('1'));
  expect(visible).toEqual(['Ann: Asks to: rm ***']);
  await notifications.notify('local', answered('1'));
  expect(visible).toEqual([]);
  const appear = hold();
  const shown = notifications.notify('local', approval('2'));
  await notifications.notify('local', answered('2'));
  appear();
  await shown;
  expect(visible).toEqual([]);
});

test.each([
  [{}, ['Ann: Asks to: rm ***', 'Ann: All done', 'Codex has reached its usage limit: 2 agents wait.']],
  [{ preview: false }, ['Ann: Asks for your approval', 'Ann: Is done', 'Codex has reached its usage limit: 2 agents wait.']],
  [{ level: 'needs-me' as const }, ['Ann: Asks to: rm ***', 'Codex has reached its usage limit: 2 agents wait.']],
  [{ agentNotifies: false }, ['Codex has reached its usage limit: 2 agents wait.']],
  [{ level: 'nothing' as const }, []],
  [{ muted: true }, []],
  [{ focused: true }, []],
])('with %j the desktop shows %j', async (change, expected) => {
  const { notifications, state, visible } = createDesktop();
  Object.assign(state, change);
  for (const event of [approval('1'), done, limit]) await notifications.notify('local', event);
  expect(visible).toEqual(expected);
});

test('a preview is one line of words', () => {
  expect(plainPreview('# Title\n\n- **bold** `code` [link](https://a.example)\n> 2*3*4')).toBe('Title bold code link 2*3*4');
  expect(plainPreview(' \n**')).toBe('**');
  expect(plainPreview('a'.repeat(1000))).toHaveLength(200);
});
