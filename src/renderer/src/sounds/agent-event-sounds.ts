import type { AgentEvent } from '@tevu/contracts/agent-events';
import { playEventSound } from './event-sounds.ts';
import { type SoundEvent, soundPreferences } from './sound-preferences.ts';

export interface AgentEventSoundsOptions {
  /** False for an agent whose notifications are muted. */
  readonly notifies: (agentId: string) => boolean;
  readonly windowInFront: () => boolean;
  readonly play?: (event: SoundEvent) => void;
}

const SAME_MOMENT_MS = 400;
/** Ticks follow each other faster than that. */
const SAME_TICK_MS = 100;
/** Every window hears of the event, and one of them is enough. */
const playInOneWindow = (event: SoundEvent): void => {
  if (!soundPreferences().events[event].enabled) return;
  navigator.locks
    .request(`tevu:agent-event-sound:${event}`, { ifAvailable: true }, async (lock) => {
      if (!lock) return;
      playEventSound(event);
      await new Promise((resolve) => setTimeout(resolve, event === 'typing' ? SAME_TICK_MS : SAME_MOMENT_MS));
    })
    .catch(() => {});
};

interface Request {
  readonly agentId: string;
  readonly turnId: string;
  readonly requestId: string | number;
}

/**
 * The sound of an agent event. Behind other windows the desktop tells of a question or a failure, and the one sound of that moment is
 * that of a notification.
 */
export const createAgentEventSounds = ({ notifies, windowInFront, play = playInOneWindow }: AgentEventSoundsOptions) => {
  /** By agent, what it asked last: the same question may be told again. */
  const asked = new Map<string, string>();
  const isNews = (kind: string, { agentId, turnId, requestId }: Request): boolean => {
    const key = `${kind}:${turnId}:${requestId}`;
    if (asked.get(agentId) === key) return false;
    asked.set(agentId, key);
    return true;
  };
  const inFront = (sound: SoundEvent): SoundEvent => (windowInFront() ? sound : 'notification');
  const soundOf = (event: AgentEvent): readonly [agentId: string, sound: SoundEvent] | null => {
    switch (event.type) {
      case 'approval':
        return isNews('approval', event.approval) ? [event.approval.agentId, inFront('approval')] : null;
      case 'prompt':
        return isNews('prompt', event) ? [event.agentId, inFront('approval')] : null;
      case 'browser-takeover-requested':
        return isNews('browser', event.request) ? [event.request.agentId, inFront('approval')] : null;
      case 'conversation-delta':
        return [event.agentId, 'typing'];
      case 'conversation-changed':
        return event.growth.length > 0 ? [event.agentId, 'typing'] : null;
      case 'usage-limit-reached':
        return [event.agentId, 'notification'];
      case 'turn-completed': {
        if (event.origin === 'routine' || event.origin === 'agent' || event.status === 'interrupted') return null;
        return [event.agentId, event.status === 'failed' ? inFront('error') : 'taskDone'];
      }
      default:
        return null;
    }
  };
  return (event: AgentEvent): void => {
    const [agentId, sound] = soundOf(event) ?? [];
    if (agentId !== undefined && sound !== undefined && notifies(agentId)) play(sound);
  };
};
