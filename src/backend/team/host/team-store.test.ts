import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { TeamInviteRequest } from '@tevu/contracts/team-invitations';
import type { Effect } from 'effect';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { createSafeStorageCipher } from '../../core/sealed-secrets.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { isSignedBy } from '../host-keys.ts';
import { TeamStore, type TeamStoreOptions } from './team-store.ts';

const run = <Value>(effect: Effect.Effect<Value, unknown>) => runCauseEffect(effect);
const account = { id: 'account', email: 'local@tevu.invalid', name: 'Ann', avatarUrl: null, localOnly: true as const };
const PASSWORD = 'a long password';

const openStore = async (folder: string, options: Partial<TeamStoreOptions> = {}): Promise<TeamStore> => {
  const keyring = { isReady: () => true, key: () => null };
  const cipher = createSafeStorageCipher({ userDataPath: folder, keyring, platform: 'linux' })(
    'error.app.secretStorageUnavailable',
  );
  const store = new TeamStore({ folder, cipher, deviceLimit: null, ...options });
  await run(store.load());
  await run(store.activate(account));
  return store;
};

const temporaryTeam = async (options: Partial<TeamStoreOptions> = {}) => {
  const folder = await temporaryFolder();
  const store = await openStore(folder, options);
  await run(store.identity.create({ serverName: 'Ann’s server', owner: { account } }));
  const join = async (username: string, invited: TeamInviteRequest = { role: 'member' }) => {
    const { token } = await run(store.invitations.create(invited));
    return run(store.invitations.accept({ inviteToken: token, username, password: PASSWORD }));
  };
  return { folder, store, join, restarted: () => openStore(folder, options) };
};

test('a host proves who it is, and is the same after a restart', async () => {
  const { store, restarted } = await temporaryTeam();
  const challenge = 'x'.repeat(32);
  const { publicKey, signature, serverId } = store.identity.proof(challenge)!;
  expect(isSignedBy(publicKey, challenge, signature!)).toBe(true);
  for (const bad of ['short', `${challenge}+`, '["tevu-host-ownership-v1","a","b"]'])
    expect(store.identity.proof(bad)).toBeNull();
  expect((await restarted()).identity.current).toMatchObject({ serverId, publicKey, serverName: 'Ann’s server' });
  await expect(run(store.identity.create({ serverName: 'Another', owner: { account } }))).rejects.toThrow('already has a server');
  await expect(run(store.identity.update({ serverName: '  five ' }))).rejects.toThrow('6 to 32');
});

test('a person joins by an invitation once, signs in again, and stays signed in over a restart', async () => {
  const { folder, store, restarted } = await temporaryTeam();
  const { token } = await run(store.invitations.create({ role: 'admin' }));
  expect(store.invitations.terms(token)).toMatchObject({ role: 'admin', emailBound: false, permanent: false });
  const request = { inviteToken: token, username: 'ben', password: PASSWORD };
  const { member, sessionToken } = await run(store.invitations.accept(request));
  expect(member).toMatchObject({ username: 'ben', role: 'admin', disabled: false });
  expect(member).not.toHaveProperty('password');
  await expect(run(store.invitations.accept({ ...request, username: 'cat' }))).rejects.toThrow('not valid or has expired');

  const later = await restarted();
  expect(later.sessions.authenticate(sessionToken)?.member).toEqual(member);
  expect(later.sessions.authenticate('another token')).toBeNull();
  await expect(run(later.sessions.login('ben', 'a wrong password'))).rejects.toMatchObject({ kind: 'sign-in' });
  await expect(run(later.sessions.login('nobody', PASSWORD))).rejects.toMatchObject({ kind: 'sign-in' });
  const again = await run(later.sessions.login(' Ben ', PASSWORD));
  expect(later.sessions.authenticate(again.sessionToken)?.member.id).toBe(member.id);

  const stored = await readFile(join(folder, 'team.json'), 'utf8');
  for (const secret of [token, sessionToken, again.sessionToken, PASSWORD, 'PRIVATE KEY']) expect(stored).not.toContain(secret);
});

test('whoever is disabled, removed or signed out loses every session at once, and whoever serves it hears', async () => {
  const { store, join } = await temporaryTeam();
  const ended: string[] = [];
  store.sessions.onEnded((ids) => ended.push(...ids));
  const ben = await join('ben');
  const cat = await join('cat');
  const benId = store.sessions.authenticate(ben.sessionToken)!.sessionId;
  const catId = store.sessions.authenticate(cat.sessionToken)!.sessionId;

  await run(store.members.update({ memberId: ben.member.id, disabled: true }));
  expect(store.sessions.authenticate(ben.sessionToken)).toBeNull();
  await expect(run(store.sessions.login('ben', PASSWORD))).rejects.toMatchObject({ kind: 'sign-in' });
  await run(store.members.update({ memberId: cat.member.id, role: 'admin' }));
  expect(store.sessions.find(catId)?.member.role).toBe('admin');
  expect(ended).toEqual([benId]);
  await run(store.members.remove(cat.member.id));
  expect(store.sessions.find(catId)).toBeNull();
  expect(ended).toEqual([benId, catId]);
  const owner = store.members.ownerId!;
  await expect(run(store.members.update({ memberId: owner, disabled: true }))).rejects.toMatchObject({ kind: 'missing' });
});

test('a new password ends the other sessions of its member', async () => {
  const { store, join } = await temporaryTeam();
  const first = await join('ben');
  const second = await run(store.sessions.login('ben', PASSWORD));
  const session = store.sessions.authenticate(second.sessionToken)!;
  await expect(run(store.sessions.changePassword(session, 'wrong', 'another password'))).rejects.toMatchObject({
    kind: 'forbidden',
  });
  await run(store.sessions.changePassword(session, PASSWORD, 'another password'));
  expect(store.sessions.authenticate(first.sessionToken)).toBeNull();
  expect(store.sessions.authenticate(second.sessionToken)).not.toBeNull();
  await run(store.sessions.login('ben', 'another password'));
});

test('a team has its limits', async () => {
  let now = Date.parse('2026-12-26T10:00:00Z');
  const { store, join } = await temporaryTeam({ now: () => now });
  const ben = await join('ben');
  await expect(join('ben')).rejects.toThrow('user name is taken');
  await join('cat');
  await expect(join('dan')).rejects.toThrow('3 members at most');
  for (let count = 0; count < 10; count += 1) {
    now += 1000;
    await run(store.sessions.login('ben', PASSWORD));
  }
  expect(store.sessions.authenticate(ben.sessionToken)).toBeNull();
  expect(store.sessions.list().filter(({ memberId }) => memberId === ben.member.id)).toHaveLength(10);
  for (let count = 0; count < 5; count += 1) await run(store.invitations.create({ role: 'member', permanent: true }));
  await expect(run(store.invitations.create({ role: 'member', permanent: true }))).rejects.toThrow('5 lasting');
  const { sessionToken } = await run(store.sessions.login('cat', PASSWORD));
  now += 31 * 86_400_000;
  expect(store.sessions.authenticate(sessionToken)).toBeNull();
});

test('what could not be written has not happened', async () => {
  const { folder, store } = await temporaryTeam();
  const { token } = await run(store.invitations.create({ role: 'member' }));
  const request = { inviteToken: token, username: 'ben', password: PASSWORD };
  const path = join(folder, 'team.json');
  await rename(path, `${path}.away`);
  await mkdir(join(path, 'in the way'), { recursive: true });
  await expect(run(store.invitations.accept(request))).rejects.toThrow();
  expect(store.members.list()).toHaveLength(1);
  await rm(path, { recursive: true });
  await run(store.invitations.accept(request));
  expect(store.members.list()).toHaveLength(2);
});

test('a damaged file is kept beside a new one, and that of a newer build is never replaced', async () => {
  const folder = await temporaryFolder();
  const path = join(folder, 'team.json');
  await writeFile(path, '{"version":2,"hosts":[{}]');
  await openStore(folder);
  expect((await readdir(folder)).filter((name) => name.startsWith('team.json.damaged'))).toHaveLength(1);
  const newer = '{"version":3,"kept":true}';
  await writeFile(path, newer);
  await expect(openStore(folder)).rejects.toThrow('newer build');
  expect(await readFile(path, 'utf8')).toBe(newer);
});
