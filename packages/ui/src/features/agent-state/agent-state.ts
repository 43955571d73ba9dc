import type { Format } from '@tevu/i18n/format';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Translate } from '@tevu/i18n/translate';
import type { AvatarMood } from '../avatar/agent-avatar.tsx';

export type WaitReason = 'question' | 'approval' | 'takeover';

/** Something stands still until the person does something. */
export interface SidebarWait {
  readonly reason: WaitReason;
  /** What it is about, in the words of the agent or of the host. */
  readonly detail?: string | undefined;
}

/** What an agent is doing, as everything that shows agents marks it. */
export type SidebarAgentState =
  | ({ readonly kind: 'waiting' } & SidebarWait)
  /** `resetsAt` counts seconds; null when the provider does not say. */
  | { readonly kind: 'limited'; readonly resetsAt: number | null }
  | { readonly kind: 'working' }
  | { readonly kind: 'responded' }
  | { readonly kind: 'failed' }
  | { readonly kind: 'routine'; readonly phase: 'running' | 'failed' | 'queued'; readonly count: number }
  | { readonly kind: 'unread'; readonly count: number };

export type OrbitKind = 'working' | 'waiting' | 'queued' | 'error';

/** The ring of a state. What an agent has said draws none. */
export const orbitKind = (state: SidebarAgentState | null | undefined): OrbitKind | undefined => {
  switch (state?.kind) {
    case 'working':
    case 'waiting':
      return state.kind;
    case 'limited':
      return 'queued';
    case 'failed':
      return 'error';
    case 'routine':
      return ({ running: 'working', failed: 'error', queued: 'queued' } as const)[state.phase];
    default:
      return undefined;
  }
};

const MOODS: Readonly<Record<OrbitKind, AvatarMood>> = {
  working: 'working',
  waiting: 'waiting',
  queued: 'queued',
  error: 'failed',
};
export const agentMood = (state: SidebarAgentState | null | undefined): AvatarMood => {
  const kind = orbitKind(state);
  if (kind) return MOODS[kind];
  return state?.kind === 'responded' ? 'responded' : 'idle';
};

export const WAIT_TITLES: Readonly<Record<WaitReason, MessageKey>> = {
  question: 'sidebar.wait.question',
  approval: 'sidebar.wait.approval',
  takeover: 'sidebar.wait.takeover',
};
const ROUTINE_LABELS: Readonly<Record<'running' | 'failed' | 'queued', MessageKey>> = {
  running: 'sidebar.state.routineRunning',
  failed: 'sidebar.state.routineFailed',
  queued: 'sidebar.state.routineQueued',
};

/** A host asks in English sentences of its own, whose label may stand before a value; an agent's words stay as they are. */
export const localizedWaitDetail = (detail: string, sourceText: (text: string) => string): string =>
  detail
    .split('\n')
    .map((line) => {
      const whole = sourceText(line);
      const colon = line.indexOf(': ', 1);
      if (whole !== line || colon === -1) return whole;
      return sourceText(line.slice(0, colon)) + line.slice(colon);
    })
    .join('\n');

const isSameDay = (one: Date, other: Date): boolean => one.toDateString() === other.toDateString();

/** When a usage limit ends: the time, with the day when that is not today. */
const sidebarUsageResetTime = (resetsAt: number | null, format: Format): string | null => {
  const date = new Date((resetsAt ?? Number.NaN) * 1000);
  if (Number.isNaN(date.getTime())) return null;
  const time = { hour: 'numeric', minute: '2-digit' } as const;
  return format.date(date, isSameDay(date, new Date()) ? time : { weekday: 'short', ...time });
};

/** The time of a row: the hour of today, or an earlier day. */
export const sidebarMessageTime = (time: string | null, format: Format, today = new Date()): string => {
  if (!time) return '';
  const date = new Date(time);
  return isSameDay(date, today)
    ? format.date(date, { hour: format.hour12 ? 'numeric' : '2-digit', minute: '2-digit' })
    : format.date(date, { month: 'short', day: 'numeric' });
};

interface LabelText {
  readonly t: Translate<MessageKey>;
  readonly format: Format;
  readonly sourceText?: (text: string) => string;
}

/** The words for a state. */
export const sidebarAgentStateLabel = (
  state: SidebarAgentState,
  { t, format, sourceText = (text) => text }: LabelText,
): string => {
  switch (state.kind) {
    case 'waiting': {
      const title = t(WAIT_TITLES[state.reason]);
      if (!state.detail) return title;
      return t('sidebar.state.waitingDetail', { state: title, detail: localizedWaitDetail(state.detail, sourceText) });
    }
    case 'limited': {
      const reset = sidebarUsageResetTime(state.resetsAt, format);
      return reset === null ? t('sidebar.state.usageLimit') : t('sidebar.state.usageLimitResets', { reset });
    }
    case 'routine':
      return t(ROUTINE_LABELS[state.phase], { count: state.count });
    case 'unread':
      return t('sidebar.state.unread', { count: state.count });
    default:
      return t(`sidebar.state.${state.kind}`);
  }
};
