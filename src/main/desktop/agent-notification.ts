/** What a desktop notification says about an event of an agent, and whether there is one. */
import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { ServerSummary } from '@tevu/contracts/servers';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Translate } from '@tevu/i18n/translate';

export type NotificationLevel = ServerSummary['notificationLevel'];

export interface NotificationContent {
  readonly title: string;
  readonly body: string;
  readonly agentId: string;
  readonly threadId: string | null;
}

/** Null when nothing of a message may show. */
export interface NotificationPreview {
  /** The answer of a finished turn. */
  readonly reply: string | null;
  readonly redact: (text: string) => string;
}

const START_FAILURE = 'turn_start_failed';
const PREVIEW_LENGTH = 200;

type RequestEvent = AgentEventOf<'prompt' | 'approval' | 'browser-takeover-requested'>;

export const agentEventNeedsUser = (event: AgentEvent): event is RequestEvent =>
  event.type === 'prompt' || event.type === 'approval' || event.type === 'browser-takeover-requested';

export const agentEventCanNotify = (event: AgentEvent): boolean =>
  agentEventNeedsUser(event) ||
  (event.type === 'turn-completed' && event.status !== 'interrupted') ||
  (event.type === 'error' && event.code === START_FAILURE && event.agentId !== undefined);

/** The same for a request and for its answer; null for everything else. */
export const notificationRequestKey = (serverId: string, event: AgentEvent): string | null => {
  const key = (agentId: string, kind: string, requestId: string | number): string =>
    [serverId, agentId, kind, requestId].join(':');
  switch (event.type) {
    case 'prompt':
      return key(event.agentId, 'prompt', event.requestId);
    case 'approval':
      return key(event.approval.agentId, 'approval', event.approval.requestId);
    case 'agent-input-resolved':
      return key(event.agentId, event.kind, event.requestId);
    case 'browser-takeover-requested':
      return key(event.request.agentId, 'browser', event.request.requestId);
    case 'browser-takeover-resolved':
      return key(event.agentId, 'browser', event.requestId);
    default:
      return null;
  }
};

/** One line; null when nothing is left. */
export const previewText = (text: string): string | null => {
  const line = text
    .slice(0, PREVIEW_LENGTH * 4)
    .replace(/\s+/g, ' ')
    .trim();
  return line.length > PREVIEW_LENGTH ? `${line.slice(0, PREVIEW_LENGTH - 1)}…` : line || null;
};

/** The same without the signs of Markdown. */
export const plainPreview = (text: string): string | null =>
  previewText(
    text
      .slice(0, PREVIEW_LENGTH * 4)
      .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
      .replace(/^\s*(?:#{1,6}|>|[-*+]|\d+\.)\s+/gm, '')
      .replace(/(?<![\w*_~`])([*_~`]{1,3})(\S(?:.*?\S)?)\1(?![\w*_~`])/g, '$2'),
  );

interface Subject {
  readonly body: string;
  readonly agentId: string;
  readonly threadId: string | null;
}

const subjectOf = (
  event: AgentEvent,
  level: NotificationLevel,
  t: Translate<MessageKey>,
  preview: NotificationPreview | null,
): Subject | null => {
  const shown = (text: string | null | undefined, asLine = plainPreview): string | null =>
    preview && text ? asLine(preview.redact(text)) : null;
  switch (event.type) {
    case 'prompt': {
      const { agentId, threadId, questions } = event;
      return { agentId, threadId, body: shown(questions[0]?.question) ?? t('notification.needsInput') };
    }
    case 'approval': {
      const { agentId, threadId, kind, command, reason } = event.approval;
      const action = shown(kind === 'command' ? command : null, previewText) ?? shown(reason);
      const body = action === null ? t('notification.needsApproval') : t('notification.needsApprovalFor', { action });
      return { agentId, threadId, body };
    }
    case 'browser-takeover-requested': {
      const { agentId, threadId } = event.request;
      return { agentId, threadId, body: t('notification.needsBrowserStep') };
    }
    case 'error':
      if (level !== 'all' || event.agentId === undefined) return null;
      return { agentId: event.agentId, threadId: null, body: t('notification.failed') };
    case 'turn-completed': {
      const { agentId, threadId, status, quiet } = event;
      if (level !== 'all' || quiet) return null;
      const body = status === 'failed' ? t('notification.failed') : (shown(preview?.reply) ?? t('notification.finished'));
      return { agentId, threadId, body };
    }
    default:
      return null;
  }
};

export const notificationForAgentEvent = (
  event: AgentEvent,
  agents: readonly AgentSummary[],
  translate: Translate<MessageKey>,
  level: NotificationLevel,
  preview: NotificationPreview | null,
): NotificationContent | null => {
  const subject = level === 'nothing' ? null : subjectOf(event, level, translate, preview);
  const agent = agents.find(({ id }) => id === subject?.agentId);
  // TODO(channels): the title names the channel whose thread it is.
  return subject && agent?.notifications ? { ...subject, title: agent.name, threadId: subject.threadId ?? agent.threadId } : null;
};

export const notificationForUsageLimit = (
  { agentId, agentCount, resetsAt }: AgentEventOf<'usage-limit-reached'>,
  provider: string,
  agents: readonly AgentSummary[],
  translate: Translate<MessageKey>,
  formatReset: (time: number) => string,
): NotificationContent => ({
  agentId,
  threadId: agents.find(({ id }) => id === agentId)?.threadId ?? null,
  title: translate('notification.usageLimit.title', { provider }),
  body:
    resetsAt === null
      ? translate('notification.usageLimit.body', { count: agentCount })
      : translate('notification.usageLimit.bodyResets', { count: agentCount, reset: formatReset(resetsAt) }),
});
