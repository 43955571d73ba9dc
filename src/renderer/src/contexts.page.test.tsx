import type { CentralAuthState } from '@tevu/contracts/central-auth';
import type { ServerSummary } from '@tevu/contracts/servers';
import { createSignal, type JSX } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, it, vi } from 'vitest';
import { AuthProvider, useAuth } from './features/account/auth-context.tsx';
import { ServersProvider, useServers } from './features/servers/servers-context.tsx';
import { createGeneralSettings } from './features/settings/general-settings.ts';
import { createScopeGuard } from './scope-guard.ts';
import { ServerScopeBoundary } from './server-scope.tsx';
import { createSimpleContext } from './simple-context.tsx';

let unmount = (): void => {};
afterEach(() => {
  unmount();
  localStorage.clear();
});

/** Draws a part of the page over a bridge of which it uses only what is given. */
const show = (bridge: object, draw: () => JSX.Element): void => {
  Object.defineProperty(window, 'tevu', { value: bridge, configurable: true });
  const host = document.createElement('main');
  document.body.replaceChildren(host);
  unmount = render(draw, host);
};
const text = (): string => document.body.textContent ?? '';

const serversAt = (activeRevision: number, activeId: string, state: ServerSummary['state'] = 'online') =>
  ['local', 'north'].map((id) => ({ id, name: id, state, active: id === activeId, activeRevision }) as ServerSummary);

it('throws everything of a server away when the window shows another one, and keeps it through a lost connection', async () => {
  const news = Promise.withResolvers<string>();
  const notes = createSimpleContext({
    name: 'Notes',
    init: () => {
      const isCurrent = createScopeGuard();
      const [note, setNote] = createSignal(`nothing on ${useServers().activeServerId()}`);
      news.promise.then((late) => isCurrent() && setNote(late));
      return { note, setNote };
    },
  });
  let open!: ReturnType<typeof notes.use>;
  const Note = () => {
    open = notes.use();
    return <p>{open.note()}</p>;
  };
  let tell!: (servers: ServerSummary[]) => void;
  const bridge = {
    servers: {
      list: async () => serversAt(1, 'local'),
      onEvent: (listener: typeof tell) => {
        tell = listener;
        return () => {};
      },
    },
  };
  show(bridge, () => (
    <ServersProvider>
      <ServerScopeBoundary>
        <notes.provider>
          <Note />
        </notes.provider>
      </ServerScopeBoundary>
    </ServersProvider>
  ));
  expect(text()).toBe('');
  await vi.waitFor(() => expect(text()).toBe('nothing on local'));

  open.setNote('written');
  tell(serversAt(1, 'local', 'offline'));
  tell(serversAt(1, 'local'));
  expect(text()).toBe('written');

  const left = open;
  tell(serversAt(2, 'north'));
  // An older list arrives late, and so does an answer that was meant for the server before.
  tell(serversAt(1, 'local'));
  expect(text()).toBe('nothing on north');
  tell(serversAt(3, 'local'));
  unmount();
  news.resolve('too late');
  await news.promise;
  expect([left.note(), open.note()]).toEqual(['written', 'nothing on local']);
  expect(notes.optional()).toBeNull();
  expect(() => notes.use()).toThrow('Notes is unavailable outside its provider.');
});

it('gives a new sign-in the window for a moment, and believes news more than an old answer', async () => {
  vi.useFakeTimers();
  const first = Promise.withResolvers<CentralAuthState>();
  const user = { id: 'one', email: 'mara@example.com', name: null, avatarUrl: null };
  const sent: CentralAuthState = { status: 'code_sent', challengeId: '1', email: user.email, expiresAt: 0, resendAvailableAt: 0 };
  let tell!: (state: CentralAuthState) => void;
  const bridge = {
    auth: {
      getState: () => first.promise,
      verifyEmailCode: async () => ({ status: 'signed_in', user }),
      onChanged: (listener: typeof tell) => {
        tell = listener;
        return () => {};
      },
    },
  };
  let auth!: ReturnType<typeof useAuth>;
  const Reader = () => {
    auth = useAuth();
    return null;
  };
  show(bridge, () => (
    <AuthProvider>
      <Reader />
    </AuthProvider>
  ));
  tell(sent);
  first.resolve({ status: 'signed_out' });
  await first.promise;
  expect(auth.centralAuth()).toBe(sent);

  await auth.verifyEmailCode('1', '123456');
  expect([auth.signedInAccount(), auth.authSuccessVisible()]).toEqual([user, true]);
  vi.runAllTimers();
  expect(auth.authSuccessVisible()).toBe(false);
  vi.useRealTimers();
});

it('shows a changed setting at once, and turns back what the main process refuses', async () => {
  const saved = { mode: 'queue' };
  const bridge = {
    getAgentDefaults: async () => ({ allowAutomation: true, allowNewChat: false, quickAcknowledgement: true }),
    getBusyMessageMode: async () => saved,
    setBusyMessageMode: () => Promise.reject(new Error('refused')),
    getQuestionAutoPick: () => Promise.reject(new Error('unreadable')),
  };
  let settings!: ReturnType<typeof createGeneralSettings>;
  const Settings = () => {
    settings = createGeneralSettings();
    return null;
  };
  show(bridge, () => <Settings />);
  await vi.waitFor(() => expect(settings.preferencesLoadFailed()).toBe(true));
  expect(settings.generalSettings().agentDefaults.allowAutomation).toBe(true);

  const before = settings.generalSettings();
  await settings.updateGeneralSettings({ agentDefaults: { ...before.agentDefaults } });
  expect(settings.generalSettings()).toBe(before);
  const change = settings.updateGeneralSettings({ busyMessageMode: 'steer', sendShortcut: 'ctrl-enter' });
  expect(settings.generalSettings()).toMatchObject({ busyMessageMode: 'steer', sendShortcut: 'ctrl-enter' });
  await change;
  expect(settings.generalSettings()).toMatchObject({ busyMessageMode: 'queue', sendShortcut: 'ctrl-enter' });
  await settings.reloadPreferences();
  expect(settings.generalSettings().sendShortcut).toBe('ctrl-enter');
});
