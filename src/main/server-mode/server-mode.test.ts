import { chmod, link, mkdir, utimes, writeFile } from 'node:fs/promises';
import { request as openRequest } from 'node:http';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { TeamClient } from '../team-api/testing/team-client.ts';
import { temporaryHost } from '../team-api/testing/temporary-host.ts';
import { ControlSocket } from './control-socket.ts';
import { type ServerMode, serverModeOf } from './environment.ts';
import { PROOF_FOLDER_MODE, RootProofs } from './root-proofs.ts';
import { serverControl } from './server-control.ts';

const temporaryMode = async (): Promise<ServerMode> => {
  const mode = serverModeOf({ TEVU_SERVER: '1', XDG_RUNTIME_DIR: await temporaryFolder(), TEVU_TEAM_API_PORT: '47310' })!;
  await mkdir(mode.rootProof.folder);
  await chmod(mode.rootProof.folder, PROOF_FOLDER_MODE);
  return mode;
};
const named = (digit: string) => digit.repeat(64);

test.each([
  [{ TEVU_SERVER: '1', XDG_RUNTIME_DIR: '/run/tevu' }, true],
  [{ TEVU_SERVER: 'yes', XDG_RUNTIME_DIR: '/run/tevu' }, false],
  [{ TEVU_SERVER: '1', TEVU_HOSTED_SERVER: '1', XDG_RUNTIME_DIR: '/run/tevu' }, false],
  [{ TEVU_SERVER: '1' }, false],
  [{ TEVU_SERVER: '1', XDG_RUNTIME_DIR: 'run' }, false],
])('an environment of %o makes a server: %s', (environment, isServer) => {
  expect(serverModeOf(environment) !== null).toBe(isServer);
});

test('only a new file of the right user, in a folder that nobody can list, is a proof, and once', async () => {
  const { rootProof } = await temporaryMode();
  const proofs = new RootProofs(rootProof);
  const make = async (digit: string, mode = 0o600) => {
    const path = join(rootProof.folder, named(digit));
    await writeFile(path, '');
    await chmod(path, mode);
    return path;
  };
  await make('a');
  expect([await proofs.take(named('a')), await proofs.take(named('a'))]).toEqual([true, false]);
  await make('b', 0o620);
  const old = await make('c');
  await utimes(old, new Date(), new Date(Date.now() - 61_000));
  const ahead = await make('d');
  await utimes(ahead, new Date(), new Date(Date.now() + 6000));
  await link(await make('e'), join(rootProof.folder, named('f')));
  for (const digit of '0bcdef') expect(await proofs.take(named(digit)), digit).toBe(false);
  expect(await proofs.take('../pair-proof')).toBe(false);
  await make('1');
  expect(await new RootProofs({ ...rootProof, ownerUid: rootProof.ownerUid + 1 }).take(named('1'))).toBe(false);
  await chmod(rootProof.folder, 0o755);
  expect(await proofs.take(named('1'))).toBe(false);
});

test('whoever shows a proof lets computers in and shuts them out', async () => {
  const mode = await temporaryMode();
  const { apiUrl, application, team } = await temporaryHost();
  const control = serverControl({ mode, version: '1.0.0', host: application.services.teamHost, team });
  const socket = new ControlSocket(mode.controlSocket, control);
  onTestFinished(() => socket.stop());
  await socket.start();
  const ask = (method: string, path: string, fields: Record<string, string> = {}): Promise<[number, Record<string, string>]> =>
    new Promise((resolve, reject) => {
      const request = openRequest({ socketPath: mode.controlSocket, method, path }, async (response) => {
        const text = (await response.setEncoding('utf8').toArray()).join('');
        const lines = text
          .split('\n')
          .filter(Boolean)
          .map((line) => line.split(/=(.*)/s).slice(0, 2));
        resolve([response.statusCode!, Object.fromEntries(lines)]);
      });
      request.on('error', reject);
      request.end(new URLSearchParams(fields).toString());
    });
  let made = 0;
  const prove = async (path: string, fields = {}) => {
    const proof = String(made++).padStart(64, '0');
    await writeFile(join(mode.rootProof.folder, proof), '', { mode: 0o600 });
    return ask('POST', path, { ...fields, proof });
  };

  expect(await ask('GET', '/v1/status')).toMatchObject([200, { server: 'online', team_api_port: '47310' }]);
  expect(await ask('POST', '/v1/pair')).toEqual([403, { code: 'root_required' }]);
  expect(await ask('POST', '/v1/pair', { proof: 'x'.repeat(20_000) })).toEqual([413, { code: 'too_large' }]);
  expect(await ask('GET', '/v1/pair')).toEqual([404, { code: 'not_found' }]);
  const [, { pairing_code: code }] = await prove('/v1/pair');
  const laptop = await new TeamClient(apiUrl).join(code!, 'laptop');
  expect(team.members.find(laptop.memberId)).toMatchObject({ role: 'admin' });
  expect(await prove('/v1/members')).toMatchObject([200, { devices: '1', device_1: expect.stringMatching(/^laptop 2/) }]);
  expect(await prove('/v1/revoke', { member: 'phone' })).toEqual([404, { code: 'device_not_found' }]);
  expect(await prove('/v1/revoke', { all: '1' })).toEqual([200, { revoked: '1' }]);
  expect((await laptop.send('GET', '/v1/me')).status).toBe(401);

  await socket.stop();
  await writeFile(mode.controlSocket, '');
  await expect(socket.start()).rejects.toThrow('another file');
  await chmod(mode.runtimeFolder, 0o750);
  await expect(socket.start()).rejects.toThrow('private directory');
});
