/**
 * Events that stand outside the released versions. They have one form for everybody, and go only to members whose program knows
 * the feature.
 */
// TODO(tasks): the side tasks of an agent, with their chats.
// TODO(browser): which tabs a person holds, and whether their pages can go back and forward.
// TODO(projects): members and files of a project.
import { type Fields, integer, list, literal, nullable, oneOf, optional, type Rule, record, text } from '../decoder-kit.ts';
import { id, timeText } from './released/values.ts';

const ofAgent = { agentId: id };
const ofChannel = { channelId: text(128, 1) };
const percent = integer(0, 100);

/** Null: everybody gets it. */
const EVENTS: Readonly<Record<string, readonly [capability: string | null, fields: Fields]>> = {
  'agent-access-changed': ['agent-access-v1', { revision: integer(0) }],
  'hidden-agents-changed': ['agent-hidden-v1', { agents: list(record({ agentId: id, hiddenAt: timeText })) }],
  'agent-session-settings-changed': ['agent-session-settings-v1', ofAgent],
  'skills-changed': ['skills-events-v1', ofAgent],
  'routine-flows-changed': ['routine-flows-v1', ofAgent],
  'workflows-changed': ['workflows-v1', { workflowId: text(128, 1) }],
  'vault-changed': ['vault-v2', {}],
  'channels-changed': ['channel-chats-v1', { ...ofChannel, revision: integer(0) }],
  'channel-memories-changed': ['channel-chats-v1', ofChannel],
  'channel-routines-changed': ['channel-chats-v1', ofChannel],
  'machine-alert': [
    'machine-resources-v1',
    { alertId: text(128, 1), metric: oneOf(['disk', 'memory', 'cpu']), percent, level: percent },
  ],
  'host-restart': [null, { state: oneOf(['restarting', 'updating']), version: nullable(text(64, 1)) }],
  'quiet-turn-completed': [
    null,
    {
      agentId: id,
      threadId: id,
      turnId: id,
      status: oneOf(['completed', 'failed', 'interrupted']),
      origin: optional(oneOf(['user', 'routine', 'agent', 'unknown'])),
    },
  ],
};

/** What a member must announce to get an event of a released version. */
const RELEASED: Readonly<Record<string, string>> = {
  'link-recovery': 'link-recovery-v1',
  'turn-progress': 'agent-activity-v1',
  'runtime-snapshot': 'agent-runtime-snapshots',
  'sidebar-layout-changed': 'sidebar-layout',
  'conversation-page': 'conversation-pagination',
  'team-direct-message': 'direct-messages',
  'team-direct-typing': 'direct-messages',
};

export const optionalEvents: ReadonlyMap<string, Rule<unknown>> = new Map(
  Object.entries(EVENTS).map(([type, [, fields]]) => [type, record({ type: literal(type), ...fields })]),
);
/** Null: everybody gets it. */
export const eventCapability = (type: string): string | null => EVENTS[type]?.[0] ?? RELEASED[type] ?? null;
