import { currentText } from '@tevu/ui/text.tsx';
import { TOAST_DURATION, toast } from '@tevu/ui/toast.tsx';
import { createSignal } from 'solid-js';
import type { SideThreads } from './side-threads.ts';
import {
  dropDeletion,
  holdDeletion,
  type StoredDeletion,
  storeDeletion,
  storedDeletions,
  withDeletion,
} from './stored-deletions.ts';
import { NO_TABS, readThreadTabs, type ThreadTabs, writeThreadTabs } from './stored-tabs.ts';

/** The agent's own chat. */
export const MAIN_THREAD = 'main';
/** A thread that begins with its first message. */
export const DRAFT_THREAD = 'draft';

interface ThreadTabsOptions {
  readonly port: SideThreads;
  readonly serverId: string;
  /** False once the window shows another server. */
  readonly isCurrent: () => boolean;
}

/** Which threads of each agent stand as tabs in its header: its own chat first, the thread that is being begun last. */
export const createAgentThreadTabs = ({ port, serverId, isCurrent }: ThreadTabsOptions) => {
  const [stored, setStored] = createSignal(readThreadTabs()[serverId] ?? {});
  const [drafts, setDrafts] = createSignal<Readonly<Record<string, 'open' | 'active' | undefined>>>({});
  const [hidden, setHidden] = createSignal<ReadonlySet<string>>(new Set());

  const storedTabs = (agentId: string): ThreadTabs => stored()[agentId] ?? NO_TABS;
  const writeTabs = (agentId: string, tabs: ThreadTabs): void => void setStored(writeThreadTabs(serverId, agentId, tabs));
  const setDraft = (agentId: string, state: 'open' | 'active' | undefined): void =>
    void setDrafts((others) => ({ ...others, [agentId]: state }));
  const isHidden = (threadId: string): boolean => hidden().has(threadId);
  const hide = (threadId: string): void => void setHidden((others) => new Set([...others, threadId]));
  const unhide = (threadId: string): void => void setHidden((others) => new Set([...others].filter((id) => id !== threadId)));

  const threadOf = (agentId: string, threadId: string) => port.threadsOf(agentId).find(({ id }) => id === threadId);
  const sideTabs = (agentId: string): readonly string[] =>
    storedTabs(agentId).open.filter((id) => threadOf(agentId, id) && !isHidden(id));
  const activeTab = (agentId: string): string => {
    if (drafts()[agentId] === 'active') return DRAFT_THREAD;
    const { active } = storedTabs(agentId);
    return active !== null && sideTabs(agentId).includes(active) ? active : MAIN_THREAD;
  };

  const open = (agentId: string, threadId: string): void => {
    if (threadId === DRAFT_THREAD) {
      setDraft(agentId, 'active');
      return;
    }
    if (drafts()[agentId]) setDraft(agentId, 'open');
    const tabs = storedTabs(agentId);
    if (threadId === MAIN_THREAD) writeTabs(agentId, { ...tabs, active: null });
    else writeTabs(agentId, { open: tabs.open.includes(threadId) ? tabs.open : [...tabs.open, threadId], active: threadId });
  };
  const close = (agentId: string, threadId: string): void => {
    if (threadId === DRAFT_THREAD) {
      setDraft(agentId, undefined);
      return;
    }
    const { open: ids, active } = storedTabs(agentId);
    writeTabs(agentId, { open: ids.filter((id) => id !== threadId), active: active === threadId ? null : active });
  };

  /** The host deletes a thread that nobody will undo any more. One that it keeps stands in the archive. */
  const finish = async (entry: StoredDeletion): Promise<void> => {
    const isDeleted = await port.deleteTask(entry.agentId, entry.threadId, entry.serverId);
    if (isDeleted || isCurrent()) dropDeletion(entry);
    if (!isDeleted && isCurrent()) unhide(entry.threadId);
  };

  /** Deletes a thread once the time for an undo is over. It is archived at once, and stays so if the window closes now. */
  const remove = async (agentId: string, threadId: string): Promise<void> => {
    const thread = threadOf(agentId, threadId);
    if (!thread || isHidden(threadId)) return;
    const { t } = currentText();
    const place = storedTabs(agentId).open.indexOf(threadId);
    const wasActive = activeTab(agentId) === threadId;
    const entry: StoredDeletion = { serverId, agentId, threadId, restore: thread.state !== 'closed' };
    const showAgain = (): void => {
      unhide(threadId);
      if (place === -1) return;
      const { open: ids, active } = storedTabs(agentId);
      writeTabs(agentId, { open: ids.toSpliced(place, 0, threadId), active: wasActive ? threadId : active });
    };

    close(agentId, threadId);
    hide(threadId);
    if (entry.restore && !(await port.closeTask(agentId, threadId, serverId))) {
      if (isCurrent()) showAgain();
      return;
    }
    storeDeletion(entry);
    if (!isCurrent()) return;

    const released = Promise.withResolvers<void>();
    holdDeletion(entry, released.promise);
    let isSettled = false;
    const settle = async (work: () => Promise<void>): Promise<void> => {
      if (isSettled) return;
      isSettled = true;
      await work();
      released.resolve();
    };
    const undo = async (): Promise<void> => {
      dropDeletion(entry);
      if (!isCurrent()) return;
      if (entry.restore && !(await port.reopenTask(agentId, threadId, serverId))) unhide(threadId);
      else showAgain();
    };
    const commit = (): void => void settle(() => finish(entry));
    toast(t('conversation.threads.deleteUndo.title', { title: thread.title }), {
      id: `agent-thread-delete-${serverId}-${threadId}`,
      duration: TOAST_DURATION,
      action: { label: t('conversation.threads.deleteUndo.action'), onClick: () => void settle(undo) },
      onAutoClose: commit,
      onDismiss: commit,
    });
  };

  return {
    /** The agent's own chat, its side threads in their order, and the one that is being begun. */
    tabsOf: (agentId: string): readonly string[] => [
      MAIN_THREAD,
      ...sideTabs(agentId),
      ...(drafts()[agentId] ? [DRAFT_THREAD] : []),
    ],
    activeTab,
    isHidden,
    open,
    close,
    remove,
    /** `index`: its place among the side threads. */
    move: (agentId: string, threadId: string, index: number): void => {
      const { open: ids, active } = storedTabs(agentId);
      if (ids.includes(threadId))
        writeTabs(agentId, { open: ids.filter((id) => id !== threadId).toSpliced(index, 0, threadId), active });
    },
    /** From outside of the header, by the thread of the conversation. One in the archive stays there. */
    openConversation: async (agentId: string, conversationThreadId: string): Promise<void> => {
      const find = () => port.threadsOf(agentId).find((thread) => thread.threadId === conversationThreadId);
      if (!find() && port.available()) await port.loadTasks(agentId);
      if (!isCurrent()) return;
      const thread = find();
      if (thread?.state !== 'closed') open(agentId, thread?.id ?? MAIN_THREAD);
    },
    /** The first message begins the thread. Answers whether it did. */
    sendDraft: async (agentId: string, text: string, attachmentDraftIds?: readonly string[]): Promise<boolean> => {
      const thread = await port.startTask(agentId, text, attachmentDraftIds);
      if (!thread || !isCurrent()) return false;
      const wasActive = activeTab(agentId) === DRAFT_THREAD;
      setDraft(agentId, undefined);
      const { open: ids, active } = storedTabs(agentId);
      writeTabs(agentId, { open: [...ids.filter((id) => id !== thread.id), thread.id], active: wasActive ? thread.id : active });
      return true;
    },
    /** Ends what earlier windows began. */
    finishStoredDeletions: async (): Promise<void> => {
      await Promise.all(storedDeletions(serverId).map((entry) => withDeletion(entry, () => finish(entry))));
    },
  };
};
