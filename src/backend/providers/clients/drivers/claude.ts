import { homedir } from 'node:os';
import { join } from 'node:path';
import { ClaudeAgentClient } from '../claude/claude-client.ts';
import { cliPathEnvironment } from '../login-shell.ts';
import type { LocatedProgram } from '../program-detection.ts';
import type { ProviderClientContext, ProviderDriver } from './driver.ts';

const create = (program: LocatedProgram, requestTimeoutMs: number, context: ProviderClientContext, isProfile: boolean) =>
  new ClaudeAgentClient({
    executable: program.executable,
    requestTimeoutMs,
    processes: context.processes,
    closedPlaces: context.closedPlaces,
    turnContext: context.turnContext,
    historyFolder: () => context.historyFolder('claude'),
    isProfile,
    // TODO(claude-proxy): sessions on a route of their own.
    environment: () => {
      const own = { ...cliPathEnvironment(program), ...context.accountEnvironment };
      return { ...own, ...context.agentEnvironment({ ...process.env, ...own }) };
    },
  });

export const claudeDriver: ProviderDriver = {
  id: 'claude',
  program: 'claude',
  createClient: (program, requestTimeoutMs, context) => create(program, requestTimeoutMs, context, false),
  createProfileClient: (program, requestTimeoutMs, context) => create(program, requestTimeoutMs, context, true),
  signIn: { kind: 'program' },
  authState: (account) => (account ? { kind: account.type, email: account.email ?? null } : { kind: 'unknown' }),
  signInFile: () => join(process.env.CLAUDE_CONFIG_DIR || join(homedir(), '.claude'), '.credentials.json'),
};
