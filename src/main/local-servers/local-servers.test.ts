import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import { expect, onTestFinished, test } from 'vitest';
import { createSafeStorageCipher } from '../../backend/core/sealed-secrets.ts';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import type { LocalServerAccess } from '../../backend/team/joined/joined-servers.ts';
import { TeamClient } from '../team-api/testing/team-client.ts';
import { LocalServers } from './local-servers.ts';

const temporaryServers = async () => {
  const userData = await temporaryFolder();
  const attached = new Map<string, LocalServerAccess>();
  const open = async () => {
    const servers = new LocalServers({
      userData,
      build: { version: '1.0.0', commit: '', variant: 'dev', isPackaged: false },
      cipher: createSafeStorageCipher({ userDataPath: userData, keyring: { isReady: () => true, key: () => null } })(
        'error.app.secretStorageUnavailable',
      ),
      attach: async (server) => void attached.set(server.serverId, server),
      detach: async (serverId) => void attached.delete(serverId),
      restartDelayMs: 10,
    });
    onTestFinished(() => servers.close());
    await servers.open();
    return servers;
  };
  return { attached, open, userData };
};
/** Signs in as the application does. */
const ownerOf = async ({ apiUrl, password, username }: LocalServerAccess): Promise<TeamClient> => {
  const client = new TeamClient(apiUrl);
  const { member, sessionToken } = await client.call(TEAM_API_ROUTES.auth.login, { username, password });
  expect(member.role).toBe('owner');
  client.token = sessionToken;
  return client;
};
const processesOf = async (folder: string): Promise<number[]> => {
  const ids = (await readdir('/proc')).filter((entry) => /^\d+$/.test(entry));
  const lines = await Promise.all(ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')));
  return ids.filter((_, index) => lines[index]!.includes(folder)).map(Number);
};

test('a further server is there until it is deleted, also after it was killed and after a restart', async () => {
  const { attached, open, userData } = await temporaryServers();
  const servers = await open();
  await expect(servers.create('abc')).rejects.toThrow('6');
  const id = await servers.create('  Work server ');
  const owner = await ownerOf(attached.get(id)!);
  expect(await owner.call(TEAM_API_ROUTES.agents.all)).toEqual([]);
  const [first] = await processesOf(userData);
  const environment = await readFile(`/proc/${first}/environ`, 'utf8');
  const { password } = attached.get(id)!;
  expect(environment).not.toContain(password);
  expect(await readFile(join(userData, 'local-servers.json'), 'utf8')).not.toContain(password);

  process.kill(first!, 'SIGKILL');
  await expect.poll(() => attached.has(id)).toBe(false);
  await expect.poll(() => attached.has(id), { timeout: 60_000 }).toBe(true);
  await ownerOf(attached.get(id)!);

  await servers.close();
  // A guard that watches each end looks only now and then.
  await expect.poll(() => processesOf(userData)).toEqual([]);
  attached.clear();
  const reopened = await open();
  await expect.poll(() => attached.has(id), { timeout: 60_000 }).toBe(true);
  await reopened.delete(id);
  expect(attached.size).toBe(0);
  expect(await readdir(join(userData, 'local-servers'))).toEqual([]);
  expect(existsSync(join(userData, 'local-servers.json'))).toBe(true);
});
