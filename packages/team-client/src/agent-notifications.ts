/** What the desktop tells a person about the agents of a server while they look elsewhere. */
import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { ServerNotificationLevel } from '@tevu/contracts/servers';

/** The words of the caller's language. */
export interface NotificationTexts {
  /**
   * Each overload ties a key to the parameters its text needs, so a missing `count` or `action`
   * fails to compile.
   */
  (key: `notification.${'needsInput' | 'needsApproval' | 'needsBrowserStep' | 'failed' | 'finished'}`): string;
  (key: 'notification.needsApprovalFor', parameters: { action: string }): string;
  (key: 'notification.channelTitle', parameters: { agent: string; channel: string }): string;
  (key: 'notification.usageLimit.title', parameters: { provider: string }): string;
  (key: 'notification.usageLimit.body', parameters: { count: number }): string;
  (key: 'notification.usageLimit.bodyResets', parameters: { count: number; reset: string }): string;
}

export interface NotificationContent {
  readonly title: string;
  readonly body: string;
  readonly agentId: string;
  /**
   * Stays null for a failed start inside a channel, because the agent's own thread is filled in
   * only where no channel is given.
   */
  readonly threadId: string | null;
  readonly channelId?: string;
}
/** Null where the words of chats may not show on the desktop. */
export interface NotificationPreview {
  /**
   * Runs on the raw text, before signs are removed or anything is cut, so it sees a word whole and
   * on its original line.
   */
  readonly redact: (text: string) => string;
  /** What the agent answered at the end of its turn. */
  readonly reply: string | null;
}

/** The code of the error that an agent's failed start is told with. */
export const START_FAILED_CODE = 'turn_start_failed';
/** Longer answers are cut before anything else looks at them. */
const REPLY_READ_LIMIT = 2000;
/**
 * Counts the closing ellipsis: a text of 250 characters becomes its first 199 plus `…`, while one
 * of exactly 200 stays as it is.
 */
const PREVIEW_LENGTH = 200;

/** Markdown on one line, without its signs. */
const plainPreview = (text: string): string => {
  // The order matters. Fence lines go first, together with their language name, which would stay
  // behind if the backticks were removed earlier. Heading, list and quote signs are matched at
  // line starts, so they must go before whitespace is joined. A fenced block marked `ts` that
  // holds `code` ends as just `code`.
  const words = text
    .replace(/```[^\n]*/g, ' ')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^\s*(?:#+|[-*+]|>|\d+\.)\s+/gm, '')
    .replace(/[*`]+/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  return words.length > PREVIEW_LENGTH ? `${words.slice(0, PREVIEW_LENGTH - 1)}…` : words;
};
/**
 * Joins whitespace but keeps every other sign, since `*` and backticks mean something in a
 * command: `rm *.log` would lose its star in `plainPreview`.
 */
const commandPreview = (command: string): string => {
  const line = command.replace(/\s+/g, ' ').trim();
  return line.length > PREVIEW_LENGTH ? `${line.slice(0, PREVIEW_LENGTH - 1)}…` : line;
};

type NotifyingEvent =
  | AgentEventOf<'prompt' | 'approval' | 'browser-takeover-requested' | 'turn-completed'>
  | (AgentEventOf<'error'> & { agentId: string });

/**
 * Tells whether an event may notify at all; the level, a quiet turn and the agent's switch are
 * checked later. An interrupted turn is out, and so is an error with another code or without an
 * agent, because there would be nobody to name in the title.
 */
export const agentEventCanNotify = (event: AgentEvent): event is NotifyingEvent => {
  switch (event.type) {
    case 'prompt':
    case 'approval':
    case 'browser-takeover-requested':
      return true;
    case 'turn-completed':
      return event.status === 'completed' || event.status === 'failed';
    case 'error':
      return event.code === START_FAILED_CODE && event.agentId !== undefined;
    default:
      return false;
  }
};
/** The agent waits until somebody answers. */
export const agentEventNeedsUser = ({ type }: AgentEvent): boolean =>
  type === 'prompt' || type === 'approval' || type === 'browser-takeover-requested';

/** The same for a request and for the event that ends it. Null for any other event. */
export const notificationRequestKey = (serverId: string, event: AgentEvent): string | null => {
  // For server `local`, agent `otto` and prompt 7 this gives `local:otto:prompt:7`. The kind keeps
  // a prompt and an approval with the same id apart.
  const keyOf = (agentId: string, kind: string, requestId: string | number): string =>
    [serverId, agentId, kind, requestId].join(':');
  switch (event.type) {
    case 'prompt':
      return keyOf(event.agentId, 'prompt', event.requestId);
    case 'approval':
      return keyOf(event.approval.agentId, 'approval', event.approval.requestId);
    // Matches its request only while `kind` is spelled like the words used above, `prompt` and
    // `approval`.
    case 'agent-input-resolved':
      return keyOf(event.agentId, event.kind, event.requestId);
    case 'browser-takeover-requested':
      return keyOf(event.request.agentId, 'browser', event.request.requestId);
    case 'browser-takeover-resolved':
      return keyOf(event.agentId, 'browser', event.requestId);
    default:
      return null;
  }
};

/**
 * The title is left out because it needs the agent's name, which is looked up afterwards.
 */
type Subject = Pick<NotificationContent, 'body' | 'agentId' | 'threadId'>;

/**
 * Chooses the text and the place that a click can lead to. Requests that wait for a person pass at
 * whatever level arrives here, while failures and finished turns need `all`. The level `nothing`
 * is stopped by the caller.
 */
const notificationSubject = (
  event: AgentEvent,
  level: ServerNotificationLevel,
  translate: NotificationTexts,
  preview: NotificationPreview | null,
): Subject | null => {
  // Also narrows the type, which lets the switch below go without a default case.
  if (!agentEventCanNotify(event)) return null;
  switch (event.type) {
    case 'prompt': {
      const { agentId, threadId, questions } = event;
      // Only the first question is shown. No preview, no question or a text that is empty after
      // cleaning all lead to the general wording, because `||` treats null and an empty string
      // alike.
      const question = preview && plainPreview(preview.redact(questions[0]?.question ?? ''));
      return { agentId, threadId, body: question || translate('notification.needsInput') };
    }
    case 'approval': {
      const { agentId, threadId, kind, command, reason } = event.approval;
      // A command wins over the reason: with `push` and the reason `Publish`, the person reads the
      // command. The reason is used for other kinds or when the command is empty.
      const action =
        preview &&
        (kind === 'command' && command ? commandPreview(preview.redact(command)) : plainPreview(preview.redact(reason ?? '')));
      const body = action ? translate('notification.needsApprovalFor', { action }) : translate('notification.needsApproval');
      return { agentId, threadId, body };
    }
    case 'browser-takeover-requested': {
      const { agentId, threadId } = event.request;
      return { agentId, threadId, body: translate('notification.needsBrowserStep') };
    }
    case 'error':
      // The thread is null here; `notificationForAgentEvent` puts the agent's own thread in its
      // place when there is no channel.
      return level === 'all' ? { agentId: event.agentId, threadId: null, body: translate('notification.failed') } : null;
    case 'turn-completed': {
      // Stands before the status check, so a quiet turn that failed is silent as well.
      if (level !== 'all' || event.quiet) return null;
      const { agentId, threadId, status } = event;
      if (status === 'failed') return { agentId, threadId, body: translate('notification.failed') };
      // The whole reply is redacted first, then cut to 2000 characters, and only then run through
      // the patterns of `plainPreview`. Cutting before `redact` could split a word it looks for.
      const reply = preview?.reply && plainPreview(preview.redact(preview.reply).slice(0, REPLY_READ_LIMIT));
      return { agentId, threadId, body: reply || translate('notification.finished') };
    }
  }
};

export interface AgentNotificationOptions {
  readonly event: AgentEvent;
  readonly agents: readonly Pick<AgentSummary, 'id' | 'name' | 'notifications' | 'threadId'>[];
  readonly level: ServerNotificationLevel;
  readonly translate: NotificationTexts;
  readonly preview?: NotificationPreview | null;
  /** To which the thread of the event belongs. */
  readonly channel?: { readonly id: string; readonly name: string } | null;
}

/** Null when the level or the agent's own switch keeps it quiet. */
export const notificationForAgentEvent = (options: AgentNotificationOptions): NotificationContent | null => {
  const { event, agents, level, translate, preview = null, channel = null } = options;
  const subject = level === 'nothing' ? null : notificationSubject(event, level, translate, preview);
  // An agent missing from the list counts as switched off, so its events give null.
  const agent = subject && agents.find(({ id }) => id === subject.agentId);
  if (!subject || !agent?.notifications) return null;
  if (!channel) return { ...subject, title: agent.name, threadId: subject.threadId ?? agent.threadId };
  const title = translate('notification.channelTitle', { agent: agent.name, channel: channel.name });
  return { ...subject, title, channelId: channel.id };
};

interface UsageLimitOptions {
  readonly event: AgentEventOf<'usage-limit-reached'>;
  readonly agents: AgentNotificationOptions['agents'];
  readonly level: ServerNotificationLevel;
  readonly translate: NotificationTexts;
  readonly format: { readonly date: (value: Date, options: Intl.DateTimeFormatOptions) => string };
  readonly now?: Date;
}

/** It is about the provider's account: the switch of the agent that found out does not silence it. */
export const notificationForUsageLimit = (options: UsageLimitOptions): NotificationContent | null => {
  const { event, agents, level, translate, format, now = new Date() } = options;
  // Only `nothing` silences this one; `needs-me` lets it through just as `all` does.
  if (level === 'nothing') return null;
  const { agentId, agentCount: count, provider, resetsAt } = event;
  // `resetsAt` counts seconds and `Date` takes milliseconds, hence the factor. Null means no known
  // reset and leads to the body without a time.
  const at = resetsAt === null ? null : new Date(resetsAt * 1000);
  // Compares calendar days in the local time zone, not a span of 24 hours: at 23:50, a reset at
  // 00:30 already counts as another day and gets its weekday.
  const isToday = at?.toDateString() === now.toDateString();
  const reset = at && format.date(at, { hour: 'numeric', minute: '2-digit', ...(!isToday && { weekday: 'short' }) });
  return {
    title: translate('notification.usageLimit.title', { provider: agentProviderName(provider) }),
    body: reset
      ? translate('notification.usageLimit.bodyResets', { count, reset })
      : translate('notification.usageLimit.body', { count }),
    agentId,
    threadId: agents.find(({ id }) => id === agentId)?.threadId ?? null,
  };
};
