import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openExternal, revealPath } from './system-opener.ts';

const folder = mkdtempSync(join(tmpdir(), 'tevu-opener-'));
const opened = () => readFileSync(join(folder, 'opened'), 'utf8').trim().split('\n');
beforeAll(() => {
  writeFileSync(join(folder, 'opened'), '');
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\ncase "$1" in *refused*) exit 3;; esac\necho "$1" >> ${folder}/opened`);
  writeFileSync(join(folder, 'dbus-send'), '#!/bin/sh\nexit 1');
  for (const name of ['xdg-open', 'dbus-send']) chmodSync(join(folder, name), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === 'linux')('only web and mail addresses reach the system, and a failure is told', async () => {
  for (const address of ['file:///etc/passwd', 'javascript:alert(1)', 'tevu://invite', '--help', '/bin/sh', '']) {
    await expect(openExternal(address)).rejects.toThrow('Only web and mail addresses');
  }
  await openExternal('https://example.com/a b');
  const mail = 'mailto:person@example.com?subject=Two%20words';
  await openExternal(`${mail}&attach=/home/person/key&%61ttachment=key`);
  await expect(openExternal('https://refused.example/')).rejects.toThrow('status 3');
  await revealPath('/folder/file, with comma');
  expect(opened()).toEqual(['', 'https://example.com/a%20b', mail, '/folder'].filter(Boolean));
});
