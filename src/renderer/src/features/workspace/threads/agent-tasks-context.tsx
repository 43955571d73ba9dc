/*
 * Keeps the newest known list of side threads for each agent and offers the commands that act on
 * them. Lists arrive by two paths, a requested load and a pushed event, and a counter per agent
 * decides which of them may be stored. The commands do not touch the lists themselves: their
 * effect shows once a new snapshot comes in. Failures are reported here as toasts, so callers get
 * only a boolean or null.
 */
import type { AgentTask, AgentTasksSnapshot } from '@tevu/contracts/conversation-snapshot';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { conversationPort } from '../../../ports.ts';
import { createScopeGuard } from '../../../scope-guard.ts';
import { createSimpleContext } from '../../../simple-context.tsx';
import { useAgentEvents } from '../../conversation/agent-events-context.tsx';
import { createKeyedStore } from '../../conversation/model/stored-record.ts';
import { useServers } from '../../servers/servers-context.tsx';
import type { SideThreads } from './side-threads.ts';

interface AgentTasks extends SideThreads {
  /** Ends what the thread does now, and what waits for it. */
  readonly stopTask: (agentId: string, taskId: string) => Promise<boolean>;
}

/** The threads in which the agents of the shown server work beside their chats. */
const agentTasks = createSimpleContext({
  name: 'AgentTasks',
  init: (): AgentTasks => {
    const { t } = useText();
    // Read once: loading, starting and stopping stay with this server even if another becomes
    // active.
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();
    const { onAgentEvent, onReconnected } = useAgentEvents();
    const port = () => conversationPort().agent;
    const lists = createKeyedStore<AgentTasksSnapshot>();
    /** By agent: only the newest list may be kept. */
    const reads = new Map<string, number>();
    // Every number handed out makes the earlier ones for that agent stale.
    const nextRead = (agentId: string): number => {
      const read = (reads.get(agentId) ?? 0) + 1;
      reads.set(agentId, read);
      return read;
    };
    // Takes a number too, so a pushed snapshot outdates a load still under way: the load holds 1,
    // the event moves the counter to 2, and the late answer is dropped.
    const keep = (snapshot: AgentTasksSnapshot): void => {
      nextRead(snapshot.agentId);
      lists.set(snapshot.agentId, snapshot);
    };
    onAgentEvent('agent-tasks-changed', ({ snapshot }) => keep(snapshot));

    // Guards the reload after a reconnect; loadTasks does not check it, so that is up to the
    // caller.
    const isAvailable = (): boolean => serverId === LOCAL_SERVER_ID;
    // False means that this call stored nothing: it failed, or something newer overtook it.
    const loadTasks = async (agentId: string): Promise<boolean> => {
      const read = nextRead(agentId);
      const isNewest = (): boolean => isCurrent() && reads.get(agentId) === read;
      try {
        const snapshot = await port().listTasks(agentId, serverId);
        // Has to come before keep, which raises the counter and would make this very read look
        // outdated.
        if (!isNewest()) return false;
        keep(snapshot);
        return true;
      } catch (error) {
        // A failed load that has been overtaken stays silent, since its result no longer matters.
        if (isNewest()) toast.error(t('conversation.threads.error.load'), { error });
        return false;
      }
    };
    onReconnected(() => {
      // Covers each agent that was loaded or pushed before. Raising the number of a key already in
      // the map does not make the loop visit it again.
      if (isAvailable()) for (const agentId of reads.keys()) void loadTasks(agentId);
    });

    // Turns a rejection into a toast and false, so the commands built on it do not reject when
    // their request fails. The toast is left out once the scope has ended.
    const attempt = async (title: string, work: () => Promise<unknown>): Promise<boolean> => {
      try {
        await work();
        return true;
      } catch (error) {
        if (isCurrent()) toast.error(title, { error });
        return false;
      }
    };
    return {
      available: isAvailable,
      // An agent whose list has not arrived looks the same as one without threads.
      threadsOf: (agentId) => lists.values[agentId]?.tasks ?? [],
      loadTasks,
      startTask: async (agentId, text, attachmentDraftIds = []) => {
        // Filled inside the attempt, because that reports only success; after a failure it is
        // still null.
        let started: AgentTask | null = null;
        await attempt(t('conversation.threads.error.start'), async () => {
          // Without files this is false, and spreading false adds no field to the request.
          const files = attachmentDraftIds.length > 0 && { attachmentDraftIds: [...attachmentDraftIds] };
          started = await port().startTask({ agentId, text, ...files, clientMessageId: crypto.randomUUID() }, serverId);
        });
        return started;
      },
      stopTask: (agentId, taskId) =>
        attempt(t('conversation.threads.error.stop'), () => port().stopTask({ agentId, taskId }, serverId)),
      // Unlike stopTask, this and the two commands below use the server that the caller names.
      closeTask: (agentId, taskId, server) =>
        attempt(t('conversation.threads.error.close'), () => port().closeTask({ agentId, taskId }, server)),
      reopenTask: (agentId, taskId, server) =>
        attempt(t('conversation.threads.error.reopen'), () => port().reopenTask({ agentId, taskId }, server)),
      deleteTask: (agentId, taskId, server) =>
        attempt(t('conversation.threads.error.delete'), () => port().deleteTask({ agentId, taskId }, server)),
    };
  },
});
export const AgentTasksProvider = agentTasks.provider;
export const useAgentTasks = agentTasks.use;
