import { join } from 'node:path';
import { Effect } from 'effect';
import { expect, it, vi } from 'vitest';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';
import { ContextStates } from './context-states.ts';

const ann = { id: 'ann', threadId: 'chat', provider: 'codex' } as StoredAgent;

it('tells how full a chat is, also after a restart, and until its session is gone', async () => {
  const file = join(await temporaryFolder(), 'context-states.json');
  let session = 'one';
  const sessions = {
    activeProviderSession: () => ({ externalSessionId: session }) as never,
    listExternalSessionIds: () => ['one', 'two'],
  };
  const start = async () => {
    const changed = vi.fn();
    const states = new ContextStates({ file, sessions, changed });
    await Effect.runPromise(states.load());
    return { states, changed };
  };
  const report = (totalTokens: number, modelContextWindow: number | null = 1000) => ({
    threadId: 'one',
    tokenUsage: { last: { totalTokens }, modelContextWindow },
  });

  const first = await start();
  expect(first.states.of([ann])).toEqual([]);
  first.states.observe('one', report(200));
  first.states.observe('one', report(300));
  first.states.observe('one', report(400, null));
  await vi.waitFor(() => expect(first.changed).toHaveBeenCalledOnce());
  const state = { agentId: 'ann', threadId: 'chat', compaction: null };
  const usage = { usedTokens: 300, windowTokens: 1000, nativeManaged: true, autoCompactAt: null };
  expect(first.states.of([ann])).toEqual([{ ...state, usage }]);
  first.states.observe('one', report(500));
  await Effect.runPromise(first.states.stop);

  const second = await start();
  expect(second.changed).toHaveBeenCalledOnce();
  expect(second.states.of([ann])).toEqual([{ ...state, usage: { ...usage, usedTokens: 500 } }]);
  session = 'two';
  expect(second.states.of([ann])).toEqual([]);
  second.states.forget('one');
  await Effect.runPromise(second.states.stop);
  session = 'one';
  expect((await start()).states.of([ann])).toEqual([]);
});
