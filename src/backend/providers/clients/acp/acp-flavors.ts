/** The programs of the Agent Client Protocol that the application knows. */
import { RequestError } from '@agentclientprotocol/sdk';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { geminiRequestFailure, geminiTurnFailure } from '../gemini-failures.ts';
import { customEndpointFailure, freeModelFailure } from '../opencode-failures.ts';
import { INTERNAL_ERROR, isLocalServiceFailure } from '../provider-diagnostics.ts';
import type { AcpFlavor } from './acp-flavor.ts';

/**
 * Both the code and the message must match. An internal error with any other message goes on to
 * the protocol's own handling.
 */
const isServiceFailure = (failure: unknown): boolean =>
  failure instanceof RequestError && failure.code === INTERNAL_ERROR && isLocalServiceFailure(failure.message);

export const OPENCODE_ACP_FLAVOR: AcpFlavor = {
  // Its session service can fail while the session is there, so only its list tells.
  restoreFailure: (failure) => (isServiceFailure(failure) ? 'list-sessions' : null),
  // `endpoint` and `model` are split off, so `failure` keeps only the error, its detail and the
  // two functions. A missing model is passed on as empty text.
  turnFailure: ({ endpoint, model, ...failure }) =>
    endpoint
      ? customEndpointFailure({ ...failure, model: model ?? '' }, endpoint)
      : freeModelFailure({ ...failure, model: model ?? '' }),
  // Unlike the type allows, this never answers null: an empty answer is a failure whether or not
  // the program has reasoned.
  emptyAnswerFailure: (_hasReasoned, endpoint) =>
    new Error(sourceText('error.provider.emptyAnswer', { provider: endpoint?.name ?? 'OpenCode' })),
};

/** Gemini answers an unknown session with an internal error whose details say so. */
const unknownSession = (failure: RequestError): boolean | null => {
  // The details may sit in a record or be the data itself. Where there are none, `String` below
  // turns them into the word "undefined", which the pattern does not match.
  const details = isDynamicRecord(failure.data) ? failure.data.details : failure.data;
  // Null and not false: false would settle the question, while null lets `isSessionNotFound` go on
  // to test the protocol's own code.
  return /invalid session identifier|session not found/i.test(`${failure.message} ${String(details)}`) ? true : null;
};

/**
 * Follows the keys one by one. A step that is missing or is no record gives undefined for the rest
 * of the path, so callers can compare the result without checks of their own.
 */
const valueAt = (value: unknown, ...path: readonly string[]): unknown =>
  path.reduce<unknown>((at, key) => (isDynamicRecord(at) ? at[key] : undefined), value);
const isOwn = (name: unknown): boolean => isString(name) && name.startsWith('tevu__');

export const ANTIGRAVITY_ACP_FLAVOR: AcpFlavor = {
  // The server's name alone decides here, not the title of the call.
  callsOwnTool: (call) => valueAt(call, '_meta', 'gemini-cli', 'mcp', 'server_name') === 'tevu',
  sessionNotFound: unknownSession,
  turnFailure: ({ error, detail }) => geminiRequestFailure(error, detail),
  sdkHarness: {
    // No line of the standard error is ever tied to a session.
    failedSession: () => null,
    answerIsFailure: /^\s*(?:\[API Error:|\{"error":\{"code":\d+)/,
    turnFailure: geminiTurnFailure,
  },
};

export const CURSOR_ACP_FLAVOR: AcpFlavor = { interruptToolsOnStop: true };

export const CLINE_ACP_FLAVOR: AcpFlavor = {
  // Its titles begin with the name of the tool.
  callsOwnTool: ({ kind, title }: DynamicRecord) => kind === 'other' && isOwn(title),
  interruptToolsOnStop: true,
};

export const GROK_ACP_FLAVOR: AcpFlavor = {
  // Any other failure is left to the protocol's rule, as with null above.
  sessionNotFound: (failure) => (isDynamicRecord(failure.data) && failure.data.code === 'FS_NOT_FOUND' ? true : null),
  // Calls arrive wrapped: the outer name is `use_tool`, and the tool that is meant stands in the
  // raw input. Both are needed, since the wrapper alone does not tell whose tool it is.
  callsOwnTool: (call) =>
    valueAt(call, '_meta', 'x.ai/tool', 'name') === 'use_tool' && isOwn(valueAt(call, 'rawInput', 'tool_name')),
  interruptToolsOnStop: true,
};

/** Custom agents that are one of the known programs behave like it. */
export const customAgentFlavor = (command: string): AcpFlavor => {
  // Both kinds of slash are split on, whatever the platform: `C:\Tools\Gemini.CMD` gives `gemini`.
  // The whole last segment has to match, so `gemini-dev` counts as unknown.
  const name = command
    .split(/[/\\]/)
    .at(-1)
    ?.replace(/\.(?:exe|cmd|bat|js)$/i, '')
    .toLowerCase();
  if (name === 'opencode') return OPENCODE_ACP_FLAVOR;
  if (name === 'gemini') return ANTIGRAVITY_ACP_FLAVOR;
  if (name === 'cline') return CLINE_ACP_FLAVOR;
  // An empty flavor leaves everything to the protocol.
  return name === 'grok' ? GROK_ACP_FLAVOR : {};
};
