import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import type { TeamClient } from './testing/team-client.ts';
import { temporaryHost } from './testing/temporary-host.ts';

const { agent } = TEAM_API_ROUTES;
const read = async (member: TeamClient, address: string): Promise<string | number> => {
  const response = await member.send('GET', address);
  return response.ok ? response.text() : response.status;
};

test('a file of a chat is read by those who may see the chat, and before by its sender alone', async () => {
  const host = await temporaryHost();
  const ada = await host.createAgent('Ada');
  const bob = await host.createAgent('Bob');
  const [ben, cat] = [await host.join('ben'), await host.join('cat')];
  const upload = async (name: string) => {
    const response = await ben.send('POST', `/v1/attachments?name=${name}`, {
      body: 'A fox',
      headers: { 'Content-Type': 'text/plain' },
    });
    expect(response.status).toBe(201);
    return ((await response.json()) as { id: string }).id;
  };
  const [sent, dropped] = [await upload('fox.txt'), await upload('draft.txt')];
  const address = `/v1/attachments/${sent}`;
  expect([await read(ben, address), await read(cat, address)]).toEqual(['A fox', 404]);
  const message = { agentId: ada.id, text: 'Look', attachmentDraftIds: [sent] };
  await expect(cat.call(agent.messages, message)).rejects.toMatchObject({ status: 404 });
  await cat.send('DELETE', `/v1/attachments/${dropped}`);
  expect(await read(ben, `/v1/attachments/${dropped}`)).toBe('A fox');
  await ben.send('DELETE', `/v1/attachments/${dropped}`);
  expect(await read(ben, `/v1/attachments/${dropped}`)).toBe(404);

  await ben.call(agent.messages, message);
  expect(await read(cat, address)).toBe('A fox');
  const { agentAccess, teamStore } = host.application.services;
  const known = new Set([ada.id, bob.id]);
  const change = { revision: 0, everyone: { [ada.id]: 'none' as const }, roles: [] };
  await runCauseEffect(agentAccess.set(teamStore.identity.current!.serverId, change, { shown: known, existing: known }));
  expect([await read(ben, address), await read(cat, address)]).toEqual([404, 404]);
});

test('no path leads a member out of the workspace and the shared folder', async () => {
  const host = await temporaryHost();
  const ada = await host.createAgent('Ada');
  const ben = await host.join('ben');
  const { agents } = host.application.services;
  const workspace = agents.store.require(ada.id).workspacePath;
  const secret = join(host.application.folders.userData, 'secret.txt');
  await mkdir(agents.folders.shared, { recursive: true });
  await writeFile(secret, 'A secret');
  await writeFile(join(workspace, 'notes.txt'), 'Notes');
  await writeFile(join(agents.folders.shared, 'plan.txt'), 'A plan');
  await symlink(secret, join(workspace, 'link.txt'));
  await symlink(secret, join(agents.folders.shared, 'link.txt'));

  const inWorkspace = (path: string) => read(ben, `/v1/workspace-files?botId=${ada.id}&path=${encodeURIComponent(path)}`);
  const shared = (path: string) => read(ben, `/v1/shared-files?path=${encodeURIComponent(path)}`);
  expect([await inWorkspace('notes.txt'), await shared('plan.txt')]).toEqual(['Notes', 'A plan']);
  const ways = [
    secret,
    'link.txt',
    '../../secret.txt',
    `../../../../../../../..${secret}`,
    `file://${secret}`,
    '/etc/passwd',
    '.',
  ];
  for (const way of ways) {
    expect([400, 404], way).toContain(await inWorkspace(way));
    expect([400, 404], way).toContain(await shared(way));
  }
  const list = { agentId: ada.id, path: '.' };
  const { entries } = await ben.call(TEAM_API_ROUTES.workspaceDirectory.list, list);
  expect(entries.map(({ name }) => name)).toContain('notes.txt');
  expect(JSON.stringify(entries)).not.toContain('link.txt');
  await expect(ben.call(TEAM_API_ROUTES.workspaceDirectory.list, { ...list, path: '../..' })).rejects.toMatchObject({
    status: 404,
  });
});
