/** Starts an agent program once, before it is saved, to learn what it says of itself. */
import { basename } from 'node:path';
import { RequestError } from '@agentclientprotocol/sdk';
import { CUSTOM_AGENT_LIMITS, type CustomAgentCheckResult } from '@tevu/contracts/custom-agents';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { AcpConfiguration } from '../clients/acp/acp-configuration.ts';
import { AcpConnection } from '../clients/acp/acp-connection.ts';
import type { ProviderProcesses } from '../clients/provider-processes.ts';
import { assertWindowsScriptArgs } from './agent-command.ts';

/**
 * Runs the handshake and a model listing against the given program, stops it, and turns the
 * answers into a summary of limited size. checkCustomAgent sends initialize first and asks for
 * models only after that reply; inTime puts a deadline on both waits. checkResult then reads the
 * handshake reply as unknown data. A failure in either step leaves as a CustomAgentCheckError;
 * unless it is a timeout, it carries the last diagnostic line, if there was one.
 */
const START_MS = 20_000;
const MODELS_MS = 10_000;
const DETAIL_LIMIT = 300;
const NAME_LIMIT = 128;
const TEXT_LIMIT = 160;

/** What the check itself found. Its text is for the person; that of every other failure may quote the program. */
export class CustomAgentCheckError extends Error {}

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});

const GROUPS = [
  ['promptCapabilities', ''],
  ['mcpCapabilities', 'mcp:'],
  ['sessionCapabilities', 'session:'],
] as const;
export const capabilityNames = (capabilities: unknown): string[] => {
  const all = recordOf(capabilities);
  // A capability counts unless its value is false, null or undefined, so an empty object counts
  // too; names with a leading underscore are dropped. For { loadSession: true, mcpCapabilities: {
  // http: true, sse: false, _meta: {} } } the result is ['loadSession', 'mcp:http'].
  const named = GROUPS.flatMap(([group, prefix]) =>
    Object.entries(recordOf(all[group])).flatMap(([name, value]) =>
      name.startsWith('_') || value === false || value === null || value === undefined ? [] : [prefix + name],
    ),
  );
  // Names over the limit are dropped, not cut, and the prefix counts towards their length.
  return [...(all.loadSession === true ? ['loadSession'] : []), ...named.filter((name) => name.length <= NAME_LIMIT)];
};

export const checkResult = (initialized: unknown, executable: string, models: readonly string[]): CustomAgentCheckResult => {
  const { agentCapabilities, agentInfo, protocolVersion } = recordOf(initialized);
  // The default takes name only when title is undefined. A title that is present but not a string
  // leads to the program's file name, even if name is set.
  const { name, title = name, version } = recordOf(agentInfo);
  return {
    agentName: (isString(title) && title !== '' ? title : basename(executable)).slice(0, INPUT_LIMITS.agentName),
    version: isString(version) && version !== '' ? version.slice(0, TEXT_LIMIT) : null,
    protocolVersion: isNumber(protocolVersion) ? protocolVersion : 0,
    capabilities: capabilityNames(agentCapabilities).slice(0, CUSTOM_AGENT_LIMITS.capabilities),
    models: models.slice(0, CUSTOM_AGENT_LIMITS.checkModels).map((model) => model.slice(0, TEXT_LIMIT)),
  };
};

export interface CustomAgentCheck {
  readonly executable: string;
  readonly args: readonly string[];
  readonly environment: NodeJS.ProcessEnv;
  readonly folder: string;
  readonly processes: ProviderProcesses;
  readonly redact: (text: string) => string;
}

/**
 * The deadline ends the wait, not the work: a promise that loses the race keeps running, so the
 * caller has to stop the connection behind it.
 */
const inTime = async <Value>(work: Promise<Value>, milliseconds: number, message: string): Promise<Value> => {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new CustomAgentCheckError(message)), milliseconds);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    // Without this, a wait that ended early would leave its timer holding the Node process open
    // until the deadline.
    clearTimeout(timer);
  }
};

export const checkCustomAgent = async (check: CustomAgentCheck): Promise<CustomAgentCheckResult> => {
  const { args, environment, executable, folder, processes, redact } = check;
  assertWindowsScriptArgs(executable, args);
  let lastWords = '';
  let hasEnded = false;
  const refuse = async (): Promise<never> => {
    throw new Error('A check asks nobody.');
  };
  const connection = new AcpConnection({
    ...{ provider: 'acp', executable, argv: args, processes, redact, label: basename(executable) },
    environment: () => environment,
    diagnostic: (line) => {
      lastWords = line;
    },
    exit: () => {
      hasEnded = true;
    },
    handlers: { permission: refuse, elicitation: refuse, extension: refuse, sessionUpdate: () => {} },
  });
  const label = basename(executable);
  try {
    // Starting inside the try makes the finally below stop the connection even when start itself
    // throws.
    connection.start();
    const request = connection.request('initialize', {
      protocolVersion: 1,
      clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
      clientInfo: { name: 'tevu', title: 'Tevu', version: '0.1.0' },
    });
    const timedOut = (milliseconds: number) =>
      sourceText('error.provider.acpStartTimedOut', { provider: label, seconds: milliseconds / 1000 });
    const initialized = await inTime(request, START_MS, timedOut(START_MS));
    const configuration = new AcpConfiguration({
      ...{ label, provider: 'acp', requestTimeoutMs: MODELS_MS, discoveryCwd: () => folder, canClose: () => false },
      request: (method, params) => connection.request(method, params),
    });
    // One that wants a sign-in first lists none yet.
    const discovery = configuration.discoverModels(MODELS_MS).catch((failure: unknown) => {
      // An error that the program sent as its reply counts as an empty list, and the check still
      // succeeds. Other failures end it.
      if (failure instanceof RequestError) return [];
      throw failure;
    });
    const models = await inTime(discovery, MODELS_MS, timedOut(MODELS_MS));
    return checkResult(
      initialized,
      executable,
      models.map(({ name }) => name),
    );
  } catch (failure) {
    if (failure instanceof CustomAgentCheckError) throw failure;
    const text = sourceText(hasEnded ? 'error.provider.customAgentCheckStopped' : 'error.provider.customAgentCheckFailed');
    // Redaction comes before the cut, because a secret split at the limit might no longer be
    // recognised.
    throw new CustomAgentCheckError(lastWords === '' ? text : `${text} ${redact(lastWords).slice(0, DETAIL_LIMIT)}`, {
      cause: failure,
    });
  } finally {
    // Awaited on success and failure alike, so the caller gets the outcome only after the stop has
    // settled.
    await connection.stop();
  }
};
