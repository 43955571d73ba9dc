import { onCleanup } from 'solid-js';
import { appPort } from '../../ports.ts';
import { createAgentEventSounds } from '../../sounds/agent-event-sounds.ts';
import { onSoundPreferencesChange, soundPreferences } from '../../sounds/sound-preferences.ts';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useAgentEvents } from './agent-events-context.tsx';

/** What the agents of the shown space do is heard, but for those that the person muted, and none of a muted server. */
export const AgentSounds = (): null => {
  const { activeServer } = useServers();
  const { agentOf } = useAgents();
  const notifies = (agentId: string): boolean =>
    activeServer()?.notificationsMuted !== true && agentOf(agentId)?.notifications !== false;
  // One moment has one sound: the desktop's, or the page's own.
  const tell = (): void => {
    const { enabled, events } = soundPreferences();
    appPort()
      .notifications.setEventSoundPlays(enabled && events.notification.enabled)
      .catch(() => {});
  };
  tell();
  onCleanup(onSoundPreferencesChange(tell));
  useAgentEvents().onAnyAgentEvent(createAgentEventSounds({ notifies, windowInFront: usePlatform().appFocused }));
  return null;
};
