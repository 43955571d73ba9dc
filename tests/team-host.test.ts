/*
 * Runs the application twice on one data folder, with a team member as a client outside it. In the
 * first run the application hosts a server, and the member joins by invitation, writes to an
 * agent, and approves a command that the agent wants to run. The second run begins once the first
 * has ended, and checks that the same client can go on without joining again. The member's calls
 * show the state, and the events show what was sent along the way.
 */
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { TeamClient } from '../src/main/team-api/testing/team-client.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

declare const tevu: BridgeObject;

test('a member writes to an agent of somebody else, reads the answer as it comes, and is there again after a restart', async () => {
  const folder = await temporaryFolder();
  // The first script that fits answers: 'Hello' takes the first, and 'Run the command' has no
  // 'Hello' in it and so takes the second. The reason given with the command makes the agent ask
  // before it runs.
  const { environment } = await installScriptedCodex(folder, {
    turns: [
      { when: 'Hello', steps: [{ say: 'Hello, Ben. Here I am.', everyMs: 200 }] },
      { when: 'command', steps: [{ run: 'echo hi > good.txt', because: 'May I?' }, { say: 'Written.' }] },
    ],
  });
  const userData = join(folder, 'data');
  const { agent, agents, respond } = TEAM_API_ROUTES;
  // The first run lives in a function of its own because its end disposes of the application. What
  // is returned, the address, the agent's id and the member's client, is used after that.
  const { apiUrl, ada, ben } = await (async () => {
    await using application = await startApplication({ environment, userData });
    const created = await AgentUnderTest.create(application, 'Ada');
    const hosted = await application.page.evaluate(async () => {
      await tevu.host.configure({ serverName: 'Ann’s server' });
      const { apiUrl: address } = await tevu.host.start();
      const { inviteUrl } = await tevu.host.createInvite({ role: 'member' });
      return { address, inviteUrl };
    });
    const member = await new TeamClient(hosted.address!).join(hosted.inviteUrl, 'ben');
    // Listening begins before the first message, so that the pieces of the answer are not missed.
    const { events } = await member.listen();
    await member.call(agent.messages, { agentId: created.id, text: 'Hello' });
    await eventually(async () => {
      const { messages } = await member.call(agent.conversationPage, { agentId: created.id });
      expect(messages.map(({ text }) => text)).toEqual(['Hello', 'Hello, Ben. Here I am.']);
    });
    // The finished chat does not show how the answer came; a delta among the events does.
    await eventually(() => expect(events.some((event) => event.includes('conversation-delta'))).toBe(true));

    await member.call(agent.messages, { agentId: created.id, text: 'Run the command' });
    // Events arrive as JSON text. The search is repeated until an approval is among them, and its
    // request id ties the decision below to this question.
    const approval = await eventually(() => {
      const asked = events.map((event) => JSON.parse(event)).find(({ type }) => type === 'approval');
      expect(asked).toBeDefined();
      return asked.approval as { requestId: string; command: string };
    });
    expect(approval.command).toBe('echo hi > good.txt');
    await member.call(respond.approval, { requestId: approval.requestId, decision: 'accept' });
    // This text follows the command in the script, so it shows that the turn went on after the
    // approval.
    await eventually(async () => expect((await created.texts()).at(-1)).toBe('Written.'));
    return { apiUrl: hosted.address, ada: created.id, ben: member };
  })();

  // Nothing here starts the server again: being online must follow from what the first run left in
  // the data folder. The address must be the old one too, as the member's client still calls it.
  await using application = await startApplication({ environment, userData });
  await eventually(async () => {
    const status = await application.page.evaluate(() => tevu.host.getStatus());
    expect(status).toMatchObject({ phase: 'online', apiUrl });
  });
  expect(await ben.call(agents.all)).toMatchObject([{ id: ada, name: 'Ada' }]);
});
