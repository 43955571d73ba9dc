import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { ServerSummary } from '@tevu/contracts/servers';
import { emptySidebarLayout, type SidebarLayoutAction, type SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import '@tevu/ui/base.css';
import axe from 'axe-core';
import { createSignal, type JSX } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppProviders } from '../../app-providers.tsx';
import { ServerScope } from '../../server-scope.tsx';
import { type ChatKind, chatKinds, type ListedChat } from '../workspace/chats/chat-kind.ts';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { WorkspaceMiddle } from '../workspace/workspace-middle.tsx';
import { SidebarNav } from './sidebar-nav.tsx';

type Listener = (event: { serverId: string; event: AgentEvent }) => void;

const agent = (id: string, more: Partial<AgentSummary> = {}): AgentSummary =>
  ({
    id,
    name: `Agent ${id}`,
    title: '',
    preview: '',
    threadId: `chat-of-${id}`,
    notifications: true,
    avatarSeed: 'fox',
    avatarHue: null,
    avatarUrl: null,
    ...more,
  }) as AgentSummary;

/** What the test does not care about: nothing happens, and every question stays open. */
const silent: Record<string, unknown> = new Proxy(
  {},
  { get: (_group, name) => (String(name).startsWith('on') ? () => () => {} : () => new Promise(() => {})) },
);
const answering = (answers: Record<string, unknown>): object =>
  new Proxy(answers, { get: (known, name) => (name in known ? known[name as string] : silent[name as string]) });

/** A computer whose layout is as the test says, and which only notes what the person wants of it. */
const scriptedComputer = (agents: AgentSummary[], layout: Partial<SidebarLayoutSnapshot> = {}) => {
  const listeners = new Set<Listener>();
  const computer = {
    layout: { ...emptySidebarLayout(), revision: 1, ...layout } as SidebarLayoutSnapshot,
    wishes: vi.fn(async (_action: SidebarLayoutAction) => computer.layout),
    tell: (event: AgentEvent) => {
      for (const listener of listeners) listener({ serverId: 'local', event });
    },
  };
  const servers = [{ id: 'local', kind: 'local', state: 'online', active: true, activeRevision: 1 }] as ServerSummary[];
  const groups: Record<string, object> = {
    servers: answering({ list: async () => servers }),
    // A server without spaces has its id alone.
    projectSpaces: answering({
      snapshot: async () => ({ ok: true, value: { ...NO_SPACES, spaces: [SPACE] } }),
      ...SPACE_ANSWERS,
    }),
    agent: answering({
      onScopedEvent: (listener: Listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
      listAgents: async () => agents,
      listHiddenAgents: async () => ({ agents: [] }),
      listQueue: async (agentId: string) => ({ agentId, deliveries: [] }),
      listConversationReads: async () => ({}),
      getSidebarLayout: async () => computer.layout,
      mutateSidebarLayout: computer.wishes,
    }),
  };
  const bridge = new Proxy(groups, {
    get: (known, name) => known[name as string] ?? (String(name).match(/^(on|get|set|open)/) ? silent[name as string] : silent),
  });
  Object.defineProperty(window, 'tevu', { value: bridge, configurable: true });
  return computer;
};
const SPACE = { id: 'home', name: 'Home', revision: 0 };
const NO_SPACES = { orderRevision: 0, archived: [], badges: [], canManage: true, limit: 100 };
const SPACE_ANSWERS = {
  ownership: async () => ({ ok: true, value: { agents: {}, channels: {} } }),
  show: async () => ({ ok: true, value: undefined }),
};

let unmount = (): void => {};
beforeEach(() => localStorage.clear());
afterEach(() => {
  unmount();
  document.documentElement.removeAttribute('data-tevu-color-scheme');
});

const open = async (count: number, beside?: () => JSX.Element): Promise<HTMLElement> => {
  const host = document.createElement('main');
  Object.assign(host.style, { display: 'flex', flexDirection: 'column', width: '264px', height: '700px' });
  document.body.replaceChildren(host);
  unmount = render(
    () => (
      <AppProviders>
        <ServerScope>
          <SidebarNav />
          {beside?.()}
        </ServerScope>
      </AppProviders>
    ),
    host,
  );
  await vi.waitFor(() => expect(host.querySelectorAll('.agent-row')).toHaveLength(count));
  return host;
};
const row = (id: string) => document.querySelector<HTMLElement>(`[data-item="${id}"]`)!;

it('redraws nothing but the row that something happens to', async () => {
  const ids = Array.from({ length: 200 }, (_, index) => `a${index}`);
  const agents = ids.map((id) => agent(id));
  const computer = scriptedComputer(agents);
  const host = await open(200);
  const touched = new Set<string>();
  new MutationObserver((changes) => {
    for (const { target } of changes) {
      const element = target instanceof Element ? target : target.parentElement;
      // Faces blink whenever they like.
      if (element?.matches('.agent-avatar')) continue;
      const id = element?.closest<HTMLElement>('.sidebar-row')?.dataset.chatId;
      if (id !== undefined) touched.add(id);
    }
  }).observe(host, { subtree: true, childList: true, attributes: true, characterData: true });
  const changedBy = async (happen: () => void): Promise<string[]> => {
    await new Promise(requestAnimationFrame);
    touched.clear();
    happen();
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return [...touched];
  };

  const turn = { agentId: 'a7', threadId: 'chat-of-a7', turnId: 'turn' };
  const renamed = agents.map((one) => (one.id === 'a9' ? agent('a9', { name: 'Nine' }) : one));
  expect(await changedBy(() => computer.tell({ type: 'turn-started', ...turn, origin: 'user' }))).toEqual(['a7']);
  expect(await changedBy(() => computer.tell({ type: 'turn-progress', ...turn, detail: 'Reads' }))).toEqual(['a7']);
  expect(await changedBy(() => computer.tell({ type: 'agents-changed', agents: renamed }))).toEqual(['a9']);
  expect(await changedBy(() => row('a3').click())).toEqual(['a3']);
  expect((await changedBy(() => row('a4').click())).sort()).toEqual(['a3', 'a4']);
});

it('offers the whole list to the keyboard', async () => {
  const sections = [{ id: 'one', name: 'One' }];
  const computer = scriptedComputer(
    ['x', 'y', 'z', 'w'].map((id) => agent(id)),
    {
      sections,
      order: ['people', 'one', 'unassigned'],
      agentAssignments: { x: 'one', y: 'one', z: 'one' },
    },
  );
  await open(4);
  const focused = () => (document.activeElement as HTMLElement).dataset.item;
  expect(document.querySelectorAll('[data-item][tabindex="0"]')).toHaveLength(1);
  row('one').focus();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect(focused()).toBe('y');
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  await userEvent.keyboard('{End}{Alt>}{ArrowUp}{/Alt}');
  await userEvent.keyboard('{Home}{Alt>}{ArrowDown}{/Alt}');
  expect(computer.wishes.mock.calls.map(([action]) => action)).toEqual([
    { type: 'move-agent', agentId: 'y', sectionId: 'one', beforeAgentId: null },
    { type: 'move-agent', agentId: 'y', sectionId: 'one', beforeAgentId: 'x' },
    { type: 'move-agent', agentId: 'w', sectionId: 'one', beforeAgentId: null },
    { type: 'move', sectionId: 'one', direction: 'down', steps: 1 },
  ]);
  row('y').focus();
  computer.tell({ type: 'agents-changed', agents: ['x', 'z', 'w'].map((id) => agent(id)) });
  await vi.waitFor(() => expect(focused()).toBe('z'));
  row('one').focus();
  await userEvent.keyboard('{ArrowLeft}{ArrowDown}');
  expect([row('one').ariaExpanded, focused()]).toEqual(['false', 'unassigned']);
  await userEvent.keyboard('{ArrowDown}{Shift>}{F10}{/Shift}');
  await vi.waitFor(() => expect(document.querySelector('[role="menu"]')?.getAttribute('aria-label')).toBe('Options of Agent w'));
});

it('lists channels and people among the agents, and opens each like them', async () => {
  const [channels, setChannels] = createSignal<readonly ListedChat[]>([]);
  const chatOf = (kind: ListedChat['kind'], id: string): ListedChat => ({
    kind,
    id,
    name: `The ${id}`,
    face: () => null,
    state: null,
    unread: undefined,
    line: () => null,
    at: null,
  });
  const view = (props: { id: string }) => <p>{`Words of ${props.id}`}</p>;
  const kinds: ChatKind[] = [
    { id: 'channel', order: 10, create: () => ({ list: channels }), view },
    { id: 'person', order: 20, create: () => ({ list: () => [chatOf('person', 'mara')] }), view },
  ];
  const plugged = chatKinds as ChatKind[];
  plugged.push(...kinds);
  onTestFinished(() => void plugged.splice(-kinds.length));
  setChannels([chatOf('channel', 'news'), chatOf('channel', 'plans')]);
  localStorage.setItem('tevu:sidebar-pins', JSON.stringify({ local: [{ kind: 'channel', id: 'plans' }] }));
  const computer = scriptedComputer([agent('a')], {
    sections: [{ id: 'one', name: 'One' }],
    order: ['people', 'one', 'unassigned'],
    agentAssignments: { news: 'one' },
  });
  let navigation!: ReturnType<typeof useNavigation>;
  const Window = () => {
    navigation = useNavigation();
    return <WorkspaceMiddle />;
  };
  await open(3, () => <Window />);
  const places = [...document.querySelectorAll<HTMLElement>('[data-item]')].map(({ dataset }) => dataset.item);
  expect(places).toEqual(['plans', 'people', 'mara', 'one', 'news', 'unassigned', 'a']);

  const shown = () => document.querySelector('main > main')?.textContent;
  row('news').click();
  expect([shown(), row('news').ariaPressed]).toEqual(['Words of news', 'true']);
  row('mara').click();
  expect(shown()).toBe('Words of mara');
  navigation.goInHistory(-1);
  expect(shown()).toBe('Words of news');

  // A person has no place that the host knows, and nothing can join the people.
  row('mara').focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  row('news').focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}{Alt>}{ArrowDown}{/Alt}');
  expect(computer.wishes.mock.calls.map(([action]) => action)).toEqual([
    { type: 'move-agent', agentId: 'news', sectionId: null, beforeAgentId: 'a' },
  ]);

  setChannels([chatOf('channel', 'plans')]);
  expect(shown()).not.toContain('news');
  row('mara').click();
  row('a').click();
  expect(navigation.openChat()).toEqual({ kind: 'agent', id: 'a' });
  navigation.goInHistory(-1);
  expect(shown()).toBe('Words of mara');
  // The channel before that is gone.
  expect(navigation.history.previous()).toBeUndefined();
});

it.each(['dark', 'light'])('%s: keeps nobody out', async (scheme) => {
  document.documentElement.setAttribute('data-tevu-color-scheme', scheme);
  const names = ['works', 'fails', 'asks', 'rests', 'is pinned'];
  const computer = scriptedComputer(
    names.map((id) => agent(id, { title: 'Research' })),
    {
      sections: [{ id: 'one', name: 'One' }],
      order: ['people', 'one', 'unassigned'],
      agentAssignments: { works: 'one' },
    },
  );
  localStorage.setItem('tevu:sidebar-pins', JSON.stringify({ local: [{ kind: 'agent', id: 'is pinned' }] }));
  await open(4);
  const turnOf = (agentId: string) => ({ agentId, threadId: `chat-of-${agentId}`, turnId: 'turn' });
  for (const id of ['works', 'fails', 'asks']) computer.tell({ type: 'turn-started', ...turnOf(id), origin: 'user' });
  computer.tell({ type: 'turn-completed', ...turnOf('fails'), origin: 'user', status: 'failed' });
  const question = { id: 'q', header: '', question: 'Which one?', isSecret: false, options: null };
  computer.tell({ type: 'prompt', requestId: 1, ...turnOf('asks'), questions: [question] });
  await vi.waitFor(() => expect(row('asks').ariaLabel).toBe('Agent asks, Research. Has a question: Which one?'));
  row('rests').click();
  const { violations } = await axe.run(document.body, { resultTypes: ['violations'], rules: { region: { enabled: false } } });
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`))).toEqual([]);
});
