/*
 * Plays the tabs of an agent's side threads through against a scripted host and the real
 * localStorage: order, drafts, deletion with undo, and clean-up after a closed window. Each call
 * of tabsOn makes a fresh instance over the same storage, which is how the tests stand in for a
 * reload or a second window. The shared isCurrent switch tells all instances whether their window
 * still counts.
 */
import type { AgentTask } from '@tevu/contracts/conversation-snapshot';
import { shownToasts, toast } from '@tevu/ui/toast.tsx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { SideThreads } from './side-threads.ts';
import { storedDeletions } from './stored-deletions.ts';
import { createAgentThreadTabs } from './thread-tabs.ts';

/**
 * A host in memory. The commands change the returned array and its objects in place, so a test can
 * look at threads to see what the host was told.
 */
const scriptedThreads = (...ids: string[]) => {
  const threads = ids.map((id) => ({ id, threadId: `thread of ${id}`, title: id, state: 'idle' }) as AgentTask);
  const set = (taskId: string, state: AgentTask['state']) => {
    Object.assign(threads.find(({ id }) => id === taskId)!, { state });
    return true;
  };
  const port: SideThreads = {
    loadTasks: async () => true,
    available: () => true,
    threadsOf: () => threads,
    closeTask: async (_agentId, taskId) => set(taskId, 'closed'),
    reopenTask: async (_agentId, taskId) => set(taskId, 'idle'),
    deleteTask: async (_agentId, taskId) =>
      threads.splice(
        threads.findIndex(({ id }) => id === taskId),
        1,
      ).length === 1,
    startTask: async () => {
      // Copies the first thread, so a script that starts one needs at least one id.
      threads.push({ ...threads[0]!, id: 'new' });
      return threads.at(-1)!;
    },
  };
  return { port, threads };
};
let isCurrent = true;
const tabsOn = (port: SideThreads) => createAgentThreadTabs({ port, serverId: 'local', isCurrent: () => isCurrent });

// Stored tabs and deletions would otherwise leak from one test into the next.
beforeEach(() => {
  localStorage.clear();
  isCurrent = true;
});
afterEach(() => toast.dismiss());

it('keeps the open threads of an agent in their order, and the one that begins last', async () => {
  const { port } = scriptedThreads('a', 'b', 'c');
  const tabs = tabsOn(port);
  for (const id of ['a', 'b', 'c', 'draft']) tabs.open('otto', id);
  // 9 lies past the end, so a lands behind c, yet still in front of the draft.
  tabs.move('otto', 'a', 9);
  expect(tabs.tabsOf('otto')).toEqual(['main', 'b', 'c', 'a', 'draft']);
  await tabs.sendDraft('otto', 'Hello');
  // The started thread takes the place of the draft and becomes the active tab.
  expect([tabs.tabsOf('otto').at(-1), tabs.activeTab('otto')]).toEqual(['new', 'new']);
  tabs.close('otto', 'new');
  expect(tabs.activeTab('otto')).toBe('main');
  // A new instance knows the order only from storage.
  expect(tabsOn(port).tabsOf('otto')).toEqual(['main', 'b', 'c', 'a']);
});

it('deletes a thread when the time for an undo is over, and puts it back in its place before', async () => {
  const { port, threads } = scriptedThreads('a', 'b', 'c');
  const tabs = tabsOn(port);
  for (const id of ['a', 'b', 'c']) tabs.open('otto', id);
  // Opening b again adds no second tab; it makes b the active one, which the undo has to bring
  // back.
  tabs.open('otto', 'b');
  await tabs.remove('otto', 'b');
  // So far the thread is only closed on the host, because the undo is still on offer.
  expect([tabs.tabsOf('otto'), tabs.activeTab('otto'), threads[1]?.state]).toEqual([['main', 'a', 'c'], 'main', 'closed']);

  const undo = shownToasts()[0]!;
  undo.data().action?.onClick?.(new MouseEvent('click'));
  // Dismissed after the undo was clicked, so this must not delete the thread.
  toast.dismiss(undo.id);
  await vi.waitFor(() => expect(tabs.activeTab('otto')).toBe('b'));
  expect([tabs.tabsOf('otto'), threads[1]?.state, storedDeletions('local')]).toEqual([['main', 'a', 'b', 'c'], 'idle', []]);

  await tabs.remove('otto', 'b');
  // Dismissing without an undo ends the offer, and the deletion goes through.
  toast.dismiss();
  await vi.waitFor(() => expect(threads.map(({ id }) => id)).toEqual(['a', 'c']));
  // Waited for separately, as the stored entry may outlast the thread for a moment.
  await vi.waitFor(() => expect(storedDeletions('local')).toEqual([]));
});

it('finishes what a closed window began, and leaves what another one still offers to undo', async () => {
  const { port, threads } = scriptedThreads('a', 'b');
  const closed = tabsOn(port);
  const removal = closed.remove('otto', 'a');
  // Flipped while the removal is still running, as if the window closed halfway; its entry stays
  // in storage.
  isCurrent = false;
  await removal;
  isCurrent = true;
  // This instance stays current and still offers its undo, so the next line may finish a but has
  // to leave b alone.
  await tabsOn(port).remove('otto', 'b');
  await tabsOn(port).finishStoredDeletions();
  expect(threads.map(({ id }) => id)).toEqual(['b']);
});
