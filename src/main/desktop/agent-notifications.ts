import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { OpenedNotification } from '@tevu/contracts/opened-notification';
import type { NotificationPreference } from '@tevu/contracts/preferences';
import type { ServerSummary } from '@tevu/contracts/servers';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Translate } from '@tevu/i18n/translate';
import type { NotificationOptions, ShownNotification } from '@tevu/shell/notifications';
import {
  agentEventCanNotify,
  agentEventNeedsUser,
  type NotificationContent,
  type NotificationLevel,
  notificationForAgentEvent,
  notificationForUsageLimit,
  notificationRequestKey,
} from './agent-notification.ts';

const MOST_REQUESTS = 50;

export interface AgentNotificationsOptions {
  readonly show: (options: Pick<NotificationOptions, 'title' | 'body' | 'isSilent'>) => Promise<ShownNotification>;
  readonly preference: () => NotificationPreference;
  readonly server: (serverId: string) => ServerSummary | undefined;
  readonly agents: () => readonly AgentSummary[];
  /** The answer of a turn, or null when it said nothing. */
  readonly turnAnswer: (agentId: string, threadId: string, turnId: string) => string | null;
  readonly isFocused: () => boolean;
  readonly redact: (text: string) => string;
  readonly translate: Translate<MessageKey>;
  readonly providerName: (provider: string) => string;
  readonly formatReset: (time: number) => string;
  /** The person clicked. */
  readonly onOpened: (opened: OpenedNotification) => void;
}

/** Whether the desktop notifies of an event of a server while nobody looks at the application. */
export const desktopShowsAgentEvent = (
  event: AgentEvent,
  server: Pick<ServerSummary, 'notificationLevel' | 'notificationsMuted'> | undefined,
  isOn: boolean,
): boolean => {
  if (!isOn || !server || server.notificationsMuted || server.notificationLevel === 'nothing') return false;
  if (event.type === 'usage-limit-reached') return true;
  return agentEventCanNotify(event) && (server.notificationLevel === 'all' || agentEventNeedsUser(event));
};

/** Tells the person through the desktop what their agents need or have done. What is answered elsewhere is withdrawn. */
export class AgentNotifications {
  readonly #options: AgentNotificationsOptions;
  /** Requests with their notification, or null while that is on its way. */
  readonly #requests = new Map<string, ShownNotification | null>();
  /** The pages play a sound for what happens, so the desktop need not. */
  eventSoundPlays = false;
  /** The notification whose click opened the window, until the page asks for it. */
  untaken: OpenedNotification | null = null;

  constructor(options: AgentNotificationsOptions) {
    this.#options = options;
  }

  async notify(serverId: string, event: AgentEvent): Promise<void> {
    const key = notificationRequestKey(serverId, event);
    if (event.type === 'agent-input-resolved' || event.type === 'browser-takeover-resolved') return this.#withdraw(key);
    const level = this.#levelOf(serverId, event);
    const content = level === null ? null : this.#contentOf(event, level);
    if (content === null) return;
    if (key !== null && !this.#requests.has(key)) this.#requests.set(key, null);
    const { title, body, agentId, threadId } = content;
    const shown = await this.#show(key, { title, body });
    shown.onClicked(() => this.#options.onOpened({ serverId, agentId, threadId }));
    if (key !== null) await this.#keep(key, shown);
  }

  async #show(key: string | null, { title, body }: Pick<NotificationOptions, 'title' | 'body'>): Promise<ShownNotification> {
    try {
      return await this.#options.show({ title, body, isSilent: this.eventSoundPlays });
    } catch (failure) {
      if (key !== null && this.#requests.get(key) === null) this.#requests.delete(key);
      throw failure;
    }
  }

  async #keep(key: string, shown: ShownNotification): Promise<void> {
    // answered while the desktop took it
    if (!this.#requests.has(key)) return shown.close();
    const before = this.#requests.get(key);
    this.#requests.delete(key);
    this.#requests.set(key, shown);
    shown.onClosed(() => {
      if (this.#requests.get(key) === shown) this.#requests.delete(key);
    });
    for (const oldest of this.#requests.keys()) {
      if (this.#requests.size <= MOST_REQUESTS) break;
      this.#requests.delete(oldest);
    }
    await before?.close();
  }

  async #withdraw(key: string | null): Promise<void> {
    if (key === null) return;
    const shown = this.#requests.get(key);
    this.#requests.delete(key);
    await shown?.close();
  }

  #levelOf(serverId: string, event: AgentEvent): NotificationLevel | null {
    const { isFocused, preference, server } = this.#options;
    const entry = server(serverId);
    const isShown = !isFocused() && desktopShowsAgentEvent(event, entry, preference().desktopNotifications);
    return isShown && entry ? entry.notificationLevel : null;
  }

  #contentOf(event: AgentEvent, level: NotificationLevel): NotificationContent | null {
    const { agents, formatReset, preference, providerName, redact, translate, turnAnswer } = this.#options;
    if (event.type === 'usage-limit-reached') {
      return notificationForUsageLimit(event, providerName(event.provider), agents(), translate, formatReset);
    }
    const hasAnswer = event.type === 'turn-completed' && event.status === 'completed' && level === 'all';
    const preview = preference().messagePreview
      ? { reply: hasAnswer ? turnAnswer(event.agentId, event.threadId, event.turnId) : null, redact }
      : null;
    return notificationForAgentEvent(event, agents(), translate, level, preview);
  }
}
