import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { currentText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createRoot } from 'solid-js';
import { agentsPort } from '../../../ports.ts';
import { type AgentDeletion, dropDeletion, isKeptDeletion, keepDeletion, keptDeletions } from './deletion-storage.ts';
import { offerUndo } from './undo-toast.tsx';

/** An agent that is off the screen and still there. */
interface PendingDeletion extends AgentDeletion {
  /** Puts the agent back on the screen, if that server's agents are shown now. */
  restore: (() => void) | null;
}

/** They outlive the server scope in which they began: the window may show another server before their time is up. */
const pending = new Set<PendingDeletion>();
export const pendingDeletionsOf = (serverId: string): PendingDeletion[] =>
  [...pending].filter((deletion) => deletion.serverId === serverId);

/** A window that offers an agent back keeps its deletion to itself. The others wait for it to be settled, or for the window to close. */
const inThisWindow = ({ serverId, agent }: AgentDeletion, work: () => Promise<void>): Promise<void> =>
  navigator.locks.request(`tevu:agent-deletion:${JSON.stringify([serverId, agent.id])}`, work);

const offerBack = ({ agent }: AgentDeletion): Promise<boolean> =>
  createRoot(async (dispose) => {
    const { t } = currentText();
    const icon = <AgentAvatar agent={agent} motion="idle" />;
    const isTakenBack = await offerUndo(t('agent.deleteUndo.title', { name: agent.name }), { description: agent.title, icon });
    dispose();
    return isTakenBack;
  });

/** Deletes the agent, unless the person takes that back in time or the host refuses: then it shows again. */
const settle = async (deletion: PendingDeletion): Promise<void> => {
  const { serverId, agent } = deletion;
  pending.add(deletion);
  let isBack = await offerBack(deletion);
  if (!isBack) {
    try {
      await agentsPort().agent.deleteAgent(agent.id, serverId);
    } catch (error) {
      isBack = true;
      const { t } = currentText();
      toast.error(t('agent.error.deleteFailed', { name: agent.name }), { error, fallback: t('agent.error.hiddenFailed') });
    }
  }
  await dropDeletion(deletion).catch(() => {});
  pending.delete(deletion);
  if (isBack) deletion.restore?.();
};

export const beginDeletion = (deletion: AgentDeletion, restore: () => void): Promise<void> =>
  inThisWindow(deletion, async () => {
    // If that fails, the agent shows again should the window close too early: nothing is lost.
    await keepDeletion(deletion).catch(() => {});
    await settle({ ...deletion, restore });
  });

/** Goes on with what earlier windows began. `hide` answers what puts the agent back, and null when there is no such agent any more. */
export const resumeDeletions = async (serverId: string, hide: (agentId: string) => (() => void) | null): Promise<void> => {
  const kept = await keptDeletions(serverId).catch(() => []);
  await Promise.all(
    kept.map((deletion) =>
      inThisWindow(deletion, async () => {
        if (!(await isKeptDeletion(deletion))) return;
        const restore = hide(deletion.agent.id);
        await (restore ? settle({ ...deletion, restore }) : dropDeletion(deletion));
      }),
    ),
  );
};
