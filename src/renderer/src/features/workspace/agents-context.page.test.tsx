import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { AppInfo } from '@tevu/contracts/app-records';
import type { ServerSummary } from '@tevu/contracts/servers';
import { createEffect } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nestedProviders } from '../../nested-providers.tsx';
import { ServerScopeBoundary } from '../../server-scope.tsx';
import { AgentEventsProvider } from '../conversation/agent-events-context.tsx';
import { UiErrorsProvider, useUiErrors } from '../conversation/ui-errors-context.tsx';
import { ServersProvider } from '../servers/servers-context.tsx';
import { PlatformProvider } from '../window/platform-context.tsx';
import { AgentsProvider, useAgents } from './agents-context.tsx';
import { OpenedChatProvider } from './chats/opened-chat-context.tsx';
import { LayoutProvider } from './layout-context.tsx';
import { leavesOf } from './panes/pane-layout.ts';
import { SpacesProvider, useSpaces } from './spaces-context.tsx';
import { WindowPageProvider } from './window-page-context.tsx';

const agent = (id: string, more: Partial<AgentSummary> = {}) => ({ id, name: id, preview: '', ...more }) as AgentSummary;

/** A computer with two spaces. Each answer takes as long as the test says. */
const scriptedComputer = () => {
  const agents: Record<string, AgentSummary[]> = { work: [agent('otto'), agent('juno')], home: [agent('pip')] };
  const owners = () => Object.fromEntries(Object.entries(agents).flatMap(([space, list]) => list.map(({ id }) => [id, space])));
  let listener: (event: { serverId: string; event: AgentEvent }) => void = () => {};
  const computer = {
    agents,
    shown: 'work',
    delay: async () => {},
    tell: (event: AgentEvent) => listener({ serverId: 'local', event }),
    updateAgent: vi.fn(),
  };
  const answer = async <Value,>(value: Value): Promise<Value> => {
    await computer.delay();
    return value;
  };
  const done = <Value,>(value: Value) => answer({ ok: true, value });
  const spaces = Object.keys(agents).map((id) => ({ id, name: id, revision: 0 }));
  const servers = [
    { id: 'local', name: 'local', kind: 'local', state: 'online', active: true, activeRevision: 1 },
  ] as ServerSummary[];
  const bridge = {
    servers: { list: async () => servers, onEvent: () => () => {} },
    projectSpaces: {
      snapshot: () => done({ spaces, orderRevision: 0, archived: [], badges: [], canManage: true, limit: 100 }),
      ownership: () => done({ agents: owners(), channels: {} }),
      show: ({ spaceId }: { spaceId: string }) => {
        computer.shown = spaceId;
        return done(undefined);
      },
      onChanged: () => () => {},
    },
    agent: {
      onScopedEvent: (heard: typeof listener) => {
        listener = heard;
        return () => {};
      },
      // The space is the one at the time of the question.
      listAgents: () => answer([...agents[computer.shown]!]),
      listHiddenAgents: () => answer({ agents: [] }),
      getStatus: () => answer(null),
      listModels: () => answer([]),
      updateAgent: computer.updateAgent,
    },
  };
  Object.defineProperty(window, 'tevu', { value: bridge, configurable: true });
  return computer;
};

const Providers = nestedProviders([
  WindowPageProvider,
  LayoutProvider,
  UiErrorsProvider,
  AgentEventsProvider,
  SpacesProvider,
  OpenedChatProvider,
  AgentsProvider,
]);
let unmount = (): void => {};
beforeEach(() => localStorage.clear());
afterEach(() => unmount());

/** A main window, and every combination of space and roster that it ever showed. */
const open = () => {
  const seen = new Set<string>();
  const window = {} as {
    agents: ReturnType<typeof useAgents>;
    spaces: ReturnType<typeof useSpaces>;
    errors: ReturnType<typeof useUiErrors>;
  };
  const Watcher = () => {
    Object.assign(window, { agents: useAgents(), spaces: useSpaces(), errors: useUiErrors() });
    createEffect(() => {
      const names = window.agents.agentList().map(({ id }) => id);
      seen.add([window.spaces.spaceScope()?.spaceId, ...names].join(' '));
    });
    return null;
  };
  const host = document.createElement('main');
  document.body.replaceChildren(host);
  unmount = render(
    () => (
      <PlatformProvider appInfo={{} as AppInfo}>
        <ServersProvider>
          <ServerScopeBoundary>
            <Providers>
              <Watcher />
            </Providers>
          </ServerScopeBoundary>
        </ServersProvider>
      </PlatformProvider>
    ),
    host,
  );
  return { window, seen };
};

it('never shows an agent of another space, however quickly the person switches and however late the answers come', async () => {
  const computer = scriptedComputer();
  const { window, seen } = open();
  await vi.waitFor(() => expect(window.agents?.agentListSettled()).toBe(true));
  const { agents, spaces } = window;

  let question = 0;
  computer.delay = () => {
    question += 1;
    return new Promise((resolve) => setTimeout(resolve, (question * 7) % 20));
  };
  const choices = ['home', 'work', 'home', 'home', 'work', 'work', 'home', 'work', 'home'];
  for (const choice of choices) {
    void spaces.hostSpaces()?.select(choice);
    await new Promise((resolve) => setTimeout(resolve, (question * 5) % 12));
    // News of the space that the host thinks is shown, and of one that was shown before.
    computer.tell({ type: 'agents-changed', agents: [...computer.agents[computer.shown]!] });
    computer.tell({ type: 'agents-changed', agents: [...computer.agents.work!] });
  }
  await vi.waitFor(() => expect(agents.agentList().map(({ id }) => id)).toEqual(['pip']));
  expect([spaces.spaceScope()?.spaceId, computer.shown]).toEqual(['home', 'home']);
  computer.tell({ type: 'agents-changed', agents: [...computer.agents.work!] });
  expect([...seen].sort()).toEqual(['', 'home', 'home pip', 'work', 'work otto juno']);
});

const settled = async () => {
  const { window } = open();
  await vi.waitFor(() => expect(window.agents?.agentListSettled()).toBe(true));
  return window;
};

it('keeps the open chats of each space, and closes those of agents that are gone', async () => {
  const computer = scriptedComputer();
  const { agents, spaces } = await settled();
  const openChats = () => leavesOf(agents.panes.layout()!.root).map(({ agentId }) => agentId);
  agents.setActiveAgentId('otto');
  agents.panes.dropOn('p1', 'right', 'juno');
  await spaces.hostSpaces()?.select('home');
  // Chosen before the agents of the space are known.
  agents.setActiveAgentId('pip');
  await vi.waitFor(() => expect(agents.activeAgent()?.id).toBe('pip'));

  await spaces.hostSpaces()?.select('work');
  await vi.waitFor(() => expect(agents.agentListSettled()).toBe(true));
  expect([openChats(), agents.activeAgentId()]).toEqual([['otto', 'juno'], 'juno']);
  computer.agents.work = [agent('otto')];
  computer.tell({ type: 'agents-changed', agents: [agent('otto')] });
  expect([openChats(), agents.activeAgentId()]).toEqual([['otto'], 'otto']);

  unmount();
  expect((await settled()).agents.activeAgentId()).toBe('otto');
});

it('changes an agent in its place, and tells a refusal in its chat', async () => {
  const computer = scriptedComputer();
  const { agents, errors } = await settled();
  const [list, otto] = [agents.agentList(), agents.agentOf('otto')];
  computer.updateAgent.mockResolvedValueOnce(agent('otto', { name: 'Ottilie' }));
  await agents.updateAgent('otto', { name: 'Ottilie' });
  expect([otto?.name, agents.agentList()]).toEqual(['Ottilie', list]);

  computer.updateAgent.mockRejectedValueOnce(new Error('refused'));
  await expect(agents.updateAgent('otto', { name: '' })).rejects.toThrow('refused');
  expect(errors.errorsOf({ serverId: 'local', kind: 'agent', id: 'otto' })).toHaveLength(1);

  const restore = agents.hideAgent('otto');
  computer.tell({ type: 'agents-changed', agents: [...computer.agents.work!] });
  expect(agents.agentList().map(({ id }) => id)).toEqual(['juno']);
  restore?.();
  restore?.();
  expect(agents.agentList()).toEqual(list);
});
