import { createSignal } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';

interface PendingChannel {
  readonly serverId: string;
  readonly channelId: string;
}
interface PendingThread {
  readonly agentId: string;
  readonly threadId: string;
}

/** The few things that cross from one server to the next. Whoever acts on a pending one clears it. */
const serverSwitch = createSimpleContext({
  name: 'ServerSwitch',
  init: () => {
    const [browserVisibilitySuspended, setBrowserVisibilitySuspended] = createSignal(false);
    const [pendingAgentSelection, setPendingAgentSelection] = createSignal<string | null>(null);
    const [pendingChannelSelection, setPendingChannelSelection] = createSignal<PendingChannel | null>(null);
    const [pendingThreadSelection, setPendingThreadSelection] = createSignal<PendingThread | null>(null);
    const [pendingIslandAction, setPendingIslandAction] = createSignal<unknown>(null);
    const [previousServerId, setPreviousServerId] = createSignal<string | null>(null);
    return {
      /** True while the window leaves one server for another. */
      browserVisibilitySuspended,
      setBrowserVisibilitySuspended,
      pendingAgentSelection,
      setPendingAgentSelection,
      pendingChannelSelection,
      setPendingChannelSelection,
      pendingThreadSelection,
      setPendingThreadSelection,
      pendingIslandAction,
      setPendingIslandAction,
      previousServerId,
      setPreviousServerId,
    };
  },
});
export const ServerSwitchProvider = serverSwitch.provider;
export const useServerSwitch = serverSwitch.use;
