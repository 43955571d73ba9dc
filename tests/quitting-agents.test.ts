/*
 * Quits the application while ten agents are in the middle of long answers, and checks after the
 * next start that each conversation holds at least what the page had been told. The page passes
 * its agent events to a function of this test, which rebuilds the text of each answer in `shown`.
 * The stored answers are then held against that text and against the script they came from.
 */
import { join } from 'node:path';
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

declare const tevu: BridgeObject;
/**
 * Exists only inside the page, where `exposeFunction` puts it. That has to happen before the event
 * handler calls it.
 */
declare const keep: (event: AgentEvent) => void;

test('an application that quits while ten agents write keeps every word that was shown', async () => {
  const folder = await temporaryFolder();
  // So long that nobody is done when the application quits.
  const words = Array.from({ length: 20_000 }, (_, number) => `word-${number}`).join(' ');
  const codex = await installScriptedCodex(folder, { turns: [{ when: 'write', steps: [{ say: words, everyMs: 10 }] }] });
  const options = { environment: codex.environment, userData: join(folder, 'data') };

  /** By agent. */
  const shown = new Map<string, string>();
  {
    await using application = await startApplication(options);
    const { page } = application;
    await page.exposeFunction('keep', (event: AgentEvent) => {
      if (event.type !== 'conversation-changed') return;
      const { agentId, growth, messages } = event;
      // Growth is appended: `word-0 ` and then `word-1` make `word-0 word-1`. An event that brings
      // the whole answer replaces the sum.
      for (const { text } of growth) shown.set(agentId, (shown.get(agentId) ?? '') + text);
      const answer = messages.find(({ author }) => author === 'assistant');
      if (answer) shown.set(agentId, answer.text);
    });
    await page.evaluate(() => tevu.agent.onEvent((event) => keep(event)));
    const names = Array.from({ length: 10 }, (_, number) => `Agent ${number}`);
    for (const name of names) {
      const agent = await AgentUnderTest.create(application, name);
      await agent.send('Please write');
    }
    // Each of the ten must have shown more than 200 characters, so that quitting interrupts them
    // all while they write.
    await eventually(() => expect([...shown.values()].filter((text) => text.length > 200)).toHaveLength(10));
    expect(await application.stop()).toBe(0);
  }

  await using application = await startApplication(options);
  for (const { id } of await askAgents(application, 'listAgents')) {
    // A program that was too slow to end its turn is asked about it now.
    await eventually(async () => {
      const [message, answer] = await new AgentUnderTest(application, id).messages();
      // More may have been stored than was shown, but not less.
      expect(answer!.text.startsWith(shown.get(id)!)).toBe(true);
      // Being a beginning of the script rules out gaps and repetitions: `word-0 word-2` would
      // fail.
      expect(words.startsWith(answer!.text)).toBe(true);
      expect([message!.delivery!.status, answer!.status]).toEqual(['interrupted', 'interrupted']);
    });
  }
});
