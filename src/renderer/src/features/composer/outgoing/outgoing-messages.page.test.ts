import type { SendMessageInput } from '@tevu/contracts/queue';
import type { ServerSummary } from '@tevu/contracts/servers';
import { sourceText } from '@tevu/i18n/source-text';
import { createRoot, createSignal } from 'solid-js';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { agentChat } from '../../conversation/model/chat-target.ts';
import { EMPTY_DRAFT } from '../draft.ts';
import { type ComposerStorage, openComposerStorage } from '../storage/composer-storage.ts';
import { createOutgoingMessages, type OutgoingMessages } from './outgoing-messages.ts';
import type { PendingSend } from './pending-send.ts';

const target = agentChat('host', 'ann');
const other = agentChat('host', 'ben');
const refusal = sourceText('error.backend.recipientHidden');
const scope = 'a'.repeat(64);

/** Keeps a message once, however often it comes. `onSend` may hold the answer back, or lose it. */
class Host {
  readonly stored = new Map<string, string>();
  onSend: (text: string) => Promise<void> | void = () => {};
  readonly bridge = {
    agent: {
      checkMessageReceipt: async (input: { action: string; agentId: string; clientMessageId: string }) => {
        const { action, agentId, clientMessageId } = input;
        if (action === 'prepare') return { agentId, clientMessageId, outcome: 'ready', senderScope: scope };
        return this.stored.has(clientMessageId)
          ? { agentId, clientMessageId, outcome: 'confirmed', messageId: clientMessageId }
          : { agentId, clientMessageId, outcome: 'unknown' };
      },
      sendMessage: async ({ clientMessageId = '', text, agentId }: SendMessageInput) => {
        if (text.includes('refused')) throw new Error(refusal);
        this.stored.set(clientMessageId, text);
        await this.onSend(text);
        return { messageId: clientMessageId, deliveries: [{ id: clientMessageId, recipientAgentId: agentId }] };
      },
    },
  };
  get texts(): string[] {
    return [...this.stored.values()];
  }
}

interface Window {
  readonly outgoing: OutgoingMessages;
  readonly storage: ComposerStorage;
  readonly send: (text: string, to?: typeof target) => Promise<void>;
  readonly hold: (isHeld: boolean) => void;
  readonly kill: () => void;
}
const opened = new Set<Window>();
const openWindow = (recognisesRepeats = true): Window => {
  const window = createRoot((dispose): Window => {
    const storage = openComposerStorage();
    const [isHeld, hold] = createSignal(false);
    const capabilities = recognisesRepeats ? ['message-receipts-v1'] : [];
    const outgoing = createOutgoingMessages({
      storage,
      serverOf: () =>
        ({ kind: 'remote', state: isHeld() ? 'offline' : 'online', compatibility: { capabilities } }) as unknown as ServerSummary,
    });
    return {
      outgoing,
      storage,
      hold,
      send: (text, to = target) => outgoing.send({ target: to, draft: { ...EMPTY_DRAFT, text }, isForQueue: false, chat: null }),
      kill: () => {
        dispose();
        storage.close();
      },
    };
  });
  opened.add(window);
  return window;
};
const states = ({ outgoing }: Window): string[] => outgoing.sendsOf(target).map(({ state, draft }) => `${draft.text}: ${state}`);

let host: Host;
afterEach(() => {
  for (const window of opened) window.kill();
  opened.clear();
});
beforeEach(async () => {
  host = new Host();
  Object.defineProperty(window, 'tevu', { value: host.bridge, configurable: true });
  const storage = openComposerStorage();
  for (const { clientMessageId } of await storage.readSends()) await storage.changeSend(clientMessageId, () => null);
  storage.close();
});

describe('a message reaches its host once', () => {
  it('in order, one of a chat at a time, and past a refused one', async () => {
    const first = Promise.withResolvers<void>();
    host.onSend = (text) => (text === 'one' ? first.promise : undefined);
    const window = openWindow();
    for (const text of ['one', 'refused', 'two']) await window.send(text);
    await window.send('elsewhere', other);
    await vi.waitFor(() => expect(host.texts).toEqual(['one', 'elsewhere']));
    first.resolve();
    await vi.waitFor(() => expect(states(window)).toEqual(['one: sent', 'refused: failed', 'two: sent']));
    expect(window.outgoing.sendsOf(target)[1]?.error?.message).toBe(refusal);
    window.outgoing.settle(target, [{ id: 'row', desktopSendId: [...host.stored.keys()][0] }]);
    await vi.waitFor(() => expect(states(window)).toEqual(['refused: failed', 'two: sent']));
  });

  it('when the window goes away before, during and after each send', async () => {
    const texts = Array.from({ length: 6 }, (_, number) => `message ${number}`);
    let calls = 0;
    // Every other answer is lost, because nobody is there any more to hear it.
    let window = openWindow();
    const killed = () => {
      window.kill();
      window = openWindow();
      return new Promise<void>(() => {});
    };
    host.onSend = () => {
      calls += 1;
      return calls % 2 === 1 ? killed() : undefined;
    };
    for (const text of texts) {
      await window.send(text);
      if (text.endsWith('3')) {
        window.kill();
        window = openWindow();
      }
    }
    await vi.waitFor(() => expect(host.texts).toEqual(texts), 5000);
    await vi.waitFor(async () => expect((await window.storage.readSends()).every(({ state }) => state === 'sent')).toBe(true));
    expect(calls).toBeGreaterThan(texts.length);
  });

  it('from whichever window it was written in', async () => {
    const windows = [openWindow(), openWindow()];
    await Promise.all(windows.map(({ send }, number) => send(`from ${number}`)));
    await vi.waitFor(() => expect(host.texts.toSorted()).toEqual(['from 0', 'from 1']));
    for (const window of windows)
      await vi.waitFor(() => expect(states(window).toSorted()).toEqual(['from 0: sent', 'from 1: sent']));
    windows[0]?.kill();
    await windows[1]?.send('from the one that stays');
    await vi.waitFor(() => expect(host.texts).toContain('from the one that stays'));
  });

  it('once its server can be reached', async () => {
    const window = openWindow();
    window.hold(true);
    await window.send('later');
    const [waiting] = window.outgoing.sendsOf(target);
    expect(host.texts).toEqual([]);
    expect(waiting?.state).toBe('waiting');
    window.hold(false);
    await vi.waitFor(() => expect(host.texts).toEqual(['later']));
  });
});

describe('a message whose answer was lost', () => {
  const loseAnswer = (): void => {
    host.onSend = () => {
      throw new Error('Connection lost.');
    };
  };

  it('counts as sent when the host says that it has it', async () => {
    loseAnswer();
    const window = openWindow();
    await window.send('arrived');
    await vi.waitFor(() => expect(states(window)).toEqual(['arrived: sent']));
  });

  it('is not repeated by itself to a host that would keep it twice', async () => {
    const never = new Promise<void>(() => {});
    host.onSend = () => never;
    const window = openWindow(false);
    await window.send('perhaps');
    await vi.waitFor(() => expect(host.texts).toEqual(['perhaps']));
    window.kill();
    host.stored.clear();
    const next = openWindow(false);
    await vi.waitFor(() => expect(states(next)).toEqual(['perhaps: failed']));
    const [send] = next.outgoing.sendsOf(target) as [PendingSend];
    expect(next.outgoing.canRetry(send)).toBe(false);
    expect(host.texts).toEqual([]);
  });
});
