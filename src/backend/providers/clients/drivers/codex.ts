import { randomUUID } from 'node:crypto';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { decodeRecord } from '@tevu/contracts/decoder-kit';
import { decodeUsageResetOutcome } from '@tevu/contracts/provider-administration';
import { CodexAppServerClient } from '../codex/codex-client.ts';
import { codexProfileArguments } from '../codex/codex-profiles.ts';
import { cliPathEnvironment } from '../login-shell.ts';
import type { ProviderDriver } from './driver.ts';

export const codexDriver: ProviderDriver = {
  id: 'codex',
  program: 'codex',
  createClient: (program, requestTimeoutMs, { processes, accountEnvironment, agentEnvironment, closedPlaces, serverReads }) =>
    new CodexAppServerClient({
      executable: program.executable,
      requestTimeoutMs,
      processes,
      environment: () => {
        const own = { ...cliPathEnvironment(program), ...accountEnvironment };
        return { ...own, ...agentEnvironment({ ...process.env, ...own }) };
      },
      argumentsAtStart: () => {
        const { CODEX_HOME: accountFolder } = accountEnvironment ?? {};
        const ownSignIn = accountFolder ? [join(accountFolder, 'auth.json')] : [];
        return codexProfileArguments(serverReads(), [...closedPlaces(), ...ownSignIn]);
      },
    }),
  signIn: { kind: 'browser' },
  authState: (account) => (account ? { kind: account.type, email: account.email ?? null } : { kind: 'unknown' }),
  signInFile: () => join(process.env.CODEX_HOME || join(homedir(), '.codex'), 'auth.json'),
  resetUsage: (client) =>
    client.request('account/rateLimitResetCredit/consume', { idempotencyKey: randomUUID() }, (value) =>
      decodeUsageResetOutcome(decodeRecord(value, 'usage reset response').outcome),
    ),
};
