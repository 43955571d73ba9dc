import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { AppInfo } from '@tevu/contracts/app-records';
import type { ConversationPageRequest, ReadMark } from '@tevu/contracts/chat-requests';
import type { ServerSummary } from '@tevu/contracts/servers';
import * as fc from 'fast-check';
import { createSignal, For, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nestedProviders } from '../../nested-providers.tsx';
import { ServerScopeBoundary } from '../../server-scope.tsx';
import { ServersProvider } from '../servers/servers-context.tsx';
import { PlatformProvider } from '../window/platform-context.tsx';
import { AgentsProvider } from '../workspace/agents-context.tsx';
import { OpenedChatProvider } from '../workspace/chats/opened-chat-context.tsx';
import { LayoutProvider } from '../workspace/layout-context.tsx';
import { SpacesProvider } from '../workspace/spaces-context.tsx';
import { WindowPageProvider } from '../workspace/window-page-context.tsx';
import { AgentEventsProvider } from './agent-events-context.tsx';
import { ConversationProvider, useConversation } from './conversation-context.tsx';
import type { ChatEvent } from './model/chat-log.ts';
import { ScriptedHost } from './model/testing/scripted-host.ts';
import { TurnsProvider, useTurns } from './turns-context.tsx';
import { UiErrorsProvider, useUiErrors } from './ui-errors-context.tsx';

const Providers = nestedProviders([
  WindowPageProvider,
  LayoutProvider,
  UiErrorsProvider,
  AgentEventsProvider,
  SpacesProvider,
  OpenedChatProvider,
  AgentsProvider,
  TurnsProvider,
  ConversationProvider,
]);

let ends: (() => void)[] = [];
beforeEach(() => {
  localStorage.clear();
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
});
afterEach(() => {
  for (const end of ends) end();
  ends = [];
});

const agentEventOf = (event: ChatEvent): AgentEvent => {
  if (event.type === 'changes') return { type: 'conversation-changed', ...event.changes };
  return event.type === 'delta'
    ? { type: 'conversation-delta', ...event.delta }
    : { type: 'conversation', snapshot: event.snapshot };
};

/** A computer with one agent, whose answers and events are on their way for as long as a story says. */
const computerOf = (host: ScriptedHost) => {
  type Listener = (event: { serverId: string; event: AgentEvent }) => void;
  const windows = new Map<Listener, AgentEvent[]>();
  const computer = {
    /** Pages: asked for, then read, then received. */
    asked: [] as (() => void)[],
    answers: [] as (() => void)[],
    /** Answers come by themselves. */
    isPrompt: true,
    markConversationRead: vi.fn(async ({ throughMessageId }: ReadMark) => host.markRead(throughMessageId)),
    tell: (event: AgentEvent) => {
      for (const events of windows.values()) events.push(event);
      if (computer.isPrompt) computer.hear();
    },
    /** The next event never reaches one of the windows. */
    lose: (place: number) => [...windows.values()][place % windows.size]?.shift(),
    /** One window hears its next event, or all hear everything. */
    hear: (place?: number) => {
      for (const [index, [listener, events]] of [...windows].entries()) {
        const heard = place === undefined ? events.splice(0) : place % windows.size === index ? events.splice(0, 1) : [];
        for (const event of heard) listener({ serverId: 'local', event });
      }
    },
  };
  host.tell = (event) => computer.tell(agentEventOf(event));
  const agents = [{ id: host.agentId, name: 'Ann', preview: '', threadId: host.threadId }] as AgentSummary[];
  const servers = [{ id: 'local', kind: 'local', state: 'online', active: true, activeRevision: 1 }] as ServerSummary[];
  const bridge = {
    servers: { list: async () => servers, onEvent: () => () => {} },
    projectSpaces: { onChanged: () => () => {} },
    agent: {
      onScopedEvent: (listener: Listener) => {
        windows.set(listener, []);
        return () => windows.delete(listener);
      },
      listAgents: async () => agents,
      listHiddenAgents: async () => ({ agents: [] }),
      getStatus: async () => null,
      listModels: async () => [],
      listQueue: async (agentId: string) => ({ agentId, deliveries: [] }),
      requestRuntimeSnapshot: async () => {},
      acknowledgeFailedTurn: async () => {},
      listConversationReads: async () => ({ [host.agentId]: host.readState() }),
      markConversationRead: (mark: ReadMark) => computer.markConversationRead(mark),
      readConversationPage: ({ anchor }: ConversationPageRequest) => {
        if (computer.isPrompt) return Promise.resolve(host.page(anchor));
        return new Promise((resolve) => {
          computer.asked.push(() => {
            const page = host.page(anchor);
            computer.answers.push(() => resolve(page));
          });
        });
      },
    },
  };
  Object.defineProperty(window, 'tevu', { value: bridge, configurable: true });
  return computer;
};

/** A window of the application that shows the agent's chat while it is open. */
const openWindow = async (agentId: string) => {
  const [isOpen, setOpen] = createSignal(true);
  const [isReadable, setReadable] = createSignal(true);
  const view = {} as {
    conversation: ReturnType<typeof useConversation>;
    turns: ReturnType<typeof useTurns>;
    errors: ReturnType<typeof useUiErrors>;
  };
  const Chat = () => {
    view.conversation.showChat(agentId, isReadable);
    return (
      <For each={view.conversation.agentMessages(agentId)}>
        {(row) => (
          <p data-row={row.id}>{`${row.id} ${row.reaction ?? ''} ${row.streaming ? '…' : ''} ${row.items ?? row.body}`}</p>
        )}
      </For>
    );
  };
  const Window = () => {
    Object.assign(view, { conversation: useConversation(), turns: useTurns(), errors: useUiErrors() });
    return (
      <Show when={isOpen()}>
        <Chat />
      </Show>
    );
  };
  const place = document.createElement('main');
  document.body.append(place);
  const unmount = render(
    () => (
      <PlatformProvider appInfo={{} as AppInfo}>
        <ServersProvider>
          <ServerScopeBoundary>
            <Providers>
              <Window />
            </Providers>
          </ServerScopeBoundary>
        </ServersProvider>
      </PlatformProvider>
    ),
    place,
  );
  ends.push(() => {
    unmount();
    place.remove();
  });
  await vi.waitFor(() => expect(view.conversation).toBeDefined());
  return {
    ...view,
    chat: view.conversation.chat(agentId),
    setOpen,
    setReadable,
    rows: () => [...place.querySelectorAll('[data-row]')],
    text: () => [...place.querySelectorAll('[data-row]')].map((row) => row.textContent),
  };
};
type OpenWindow = Awaited<ReturnType<typeof openWindow>>;
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

const STEPS = {
  startTurn: 3,
  answer: 3,
  think: 2,
  grow: 8,
  takeBack: 1,
  endTurn: 2,
  react: 1,
  hear: 12,
  lose: 1,
  draw: 4,
  leave: 1,
  older: 2,
  around: 1,
  newest: 1,
  read: 6,
  receive: 6,
} as const;
type Step = keyof typeof STEPS;
const stories = fc.array(
  fc.tuple(
    fc.oneof(...Object.entries(STEPS).map(([step, weight]) => ({ arbitrary: fc.constant(step as Step), weight }))),
    fc.nat(40),
  ),
  { maxLength: 150, size: 'max' },
);

it('shows the same chat in every window, whatever happened while it was open', async () => {
  await fc.assert(
    fc.asyncProperty(stories, fc.nat(30), async (story, old) => {
      const host = new ScriptedHost();
      host.remember(old);
      const computer = computerOf(host);
      const windows = [await openWindow(host.agentId), await openWindow(host.agentId)] as const;
      computer.isPrompt = false;
      const act = async (step: Step, place: number): Promise<unknown> => {
        const { conversation, setOpen } = windows[place % 2]!;
        const { agentId } = host;
        if (step === 'answer') return host.say();
        if (step === 'think') return host.say('commentary');
        if (step === 'react') return host.react(place);
        if (step === 'hear') return computer.hear(place);
        if (step === 'lose') return computer.lose(place);
        if (step === 'read') return computer.asked.shift()?.();
        if (step === 'receive') return computer.answers.shift()?.();
        if (step === 'draw') return await nextFrame();
        if (step === 'leave') return setOpen((isOpen) => !isOpen);
        if (step === 'older') return void conversation.loadOlderAgentMessages(agentId);
        if (step === 'newest') return void conversation.loadLatestAgentMessages(agentId);
        if (step !== 'around') return host[step]();
        const target = host.messages[place % host.messages.length];
        if (target) void conversation.loadAgentMessagePage(agentId, target.id).catch(() => {});
      };
      for (const [step, place] of story) await act(step, place);

      computer.isPrompt = true;
      computer.hear();
      // Whoever has missed something notices with the next event.
      host.react(0);
      for (const road of [computer.asked, computer.answers]) for (const arrive of road.splice(0)) arrive();
      const wholeChat = async ({ conversation, chat, setOpen, text }: OpenWindow) => {
        setOpen(true);
        await vi.waitFor(() => expect(chat.loaded).toBe(true));
        await conversation.loadLatestAgentMessages(host.agentId);
        while (chat.page.hasOlder) await conversation.loadOlderAgentMessages(host.agentId);
        await nextFrame();
        return text();
      };
      const fresh = await wholeChat(await openWindow(host.agentId));
      for (const window of windows) await vi.waitFor(async () => expect(await wholeChat(window)).toEqual(fresh));
      for (const end of ends.splice(0)) end();
    }),
    { numRuns: 30 },
  );
});

it('believes the host when the answer to a read mark is lost', async () => {
  const host = new ScriptedHost();
  host.remember(3);
  host.markRead(host.messages.at(-1)!.id);
  const computer = computerOf(host);
  const { chat, errors } = await openWindow(host.agentId);
  await vi.waitFor(() => expect(chat.loaded).toBe(true));
  computer.markConversationRead.mockImplementationOnce(async ({ throughMessageId }: ReadMark) => {
    host.markRead(throughMessageId);
    throw new Error('lost');
  });
  host.startTurn();
  host.say();
  host.endTurn();
  await vi.waitFor(() => expect(errors.errorsOf({ serverId: 'local', kind: 'agent', id: host.agentId })).toHaveLength(1));
  await vi.waitFor(() => expect(chat.read).toEqual(host.readState()));
  expect(chat.read.unreadCount).toBe(0);
});
