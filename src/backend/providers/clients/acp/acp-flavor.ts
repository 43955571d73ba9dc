/** Where programs of the Agent Client Protocol differ. What a flavor leaves out is done as the protocol has it. */
import { RequestError } from '@agentclientprotocol/sdk';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { INTERNAL_ERROR, isLocalServiceFailure, localServiceFailureRowMessage } from '../provider-diagnostics.ts';

export interface CustomEndpoint {
  readonly name: string;
  readonly host: string;
}

export interface TurnFailure {
  /** A failure of a request, or the text with which the turn ended. */
  readonly error: unknown;
  /** Its text, without secrets. */
  readonly detail: string;
  readonly redact: (text: string) => string;
  readonly log: (line: string) => void;
  readonly model: string | null;
  readonly endpoint: CustomEndpoint | null;
}

/** Programs that run on a library report its failures as lines of their standard error and as answers. */
export interface SdkHarness {
  /** The session that a line tells the failure of. */
  readonly failedSession: (line: string) => string | null;
  readonly answerIsFailure: RegExp;
  readonly turnFailure: (text: string) => string;
}

export interface AcpFlavor {
  readonly clientInfo?: { readonly name: string; readonly title?: string; readonly version: string };
  readonly stillStarting?: (failure: unknown) => boolean;
  /** Null leaves it to the protocol's own rule. */
  readonly sessionNotFound?: (failure: RequestError, sessionId: string) => boolean | null;
  /** What to do when a stored session does not open. */
  readonly restoreFailure?: (failure: unknown, method: string) => 'wait-for-start' | 'list-sessions' | null;
  /** Null leaves the text as it is. */
  readonly turnFailure?: (failure: TurnFailure) => string | null;
  readonly emptyAnswerFailure?: (hasReasoned: boolean, endpoint: CustomEndpoint | null) => Error | null;
  readonly sdkHarness?: SdkHarness;
  /**
   * Whether a call is one of the application's own tools, by what the program itself says of it. Those check by themselves what they
   * may do, so nobody is asked twice.
   */
  readonly callsOwnTool?: (toolCall: DynamicRecord) => boolean;
  readonly thoughtsInsideAnswer?: boolean;
  /** The answer to a prompt comes when the program's background tasks have ended, too. */
  readonly promptOpenForBackgroundTasks?: boolean;
  readonly interruptToolsOnStop?: boolean;
}

const RESOURCE_NOT_FOUND = -32_002;

/** Only what the program itself answered can mean that it no longer has a session. */
export const isSessionNotFound = (failure: unknown, sessionId: string, flavor: AcpFlavor): boolean => {
  if (!(failure instanceof RequestError)) return false;
  const decided = flavor.sessionNotFound?.(failure, sessionId) ?? null;
  if (decided !== null) return decided;
  if (failure.code !== RESOURCE_NOT_FOUND) return false;
  return (isDynamicRecord(failure.data) && failure.data.uri === sessionId) || failure.message.includes(sessionId);
};

/** For a failure that no rule of the flavor explains. */
export const internalFailureMessage = (failure: unknown, label: string, detail: string): string => {
  const isBare = failure instanceof RequestError && failure.code === INTERNAL_ERROR;
  const raw = failure instanceof Error ? failure.message : '';
  if (!isBare && !isLocalServiceFailure(detail) && !isLocalServiceFailure(raw)) return detail;
  return [localServiceFailureRowMessage(label), detail].filter((line) => line.trim() !== '').join('\n');
};

/** The words of a refusal. Some programs put them beside the message. */
export const refusalText = (failure: RequestError): string => {
  const { data, message } = failure;
  const details = isDynamicRecord(data) ? (data.details ?? data.message ?? data.error) : data;
  return isString(details) && details.trim() !== '' && !message.includes(details) ? `${message}: ${details}` : message;
};
