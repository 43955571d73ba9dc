/** What pages answer to agents that wait for a person. */
import { type Decoder, decoder, nullable, oneOf, record, requestId, type TypeOf } from './decoder-kit.ts';
import { type AgentApproval, agentApproval } from './ipc-approvals.ts';
import { promptAnswerLists } from './prompts.ts';

/**
 * The shorthand makes the imported rule `requestId` the check of the field with that name; the two
 * responses below do the same.
 */
const waiting = record({ requestId });
export interface WaitingRequest extends TypeOf<typeof waiting> {}
export const parseWaitingRequest: Decoder<WaitingRequest> = decoder<WaitingRequest>(waiting, 'Invalid request id.');

/**
 * The decision is one of two words and not a boolean, so a missing or misspelt one throws and
 * cannot pass for a refusal by the person.
 */
const approvalResponse = record({ requestId, decision: oneOf(['accept', 'decline']) });
export interface ApprovalResponse extends TypeOf<typeof approvalResponse> {}
export const parseApprovalResponse: Decoder<ApprovalResponse> = decoder<ApprovalResponse>(
  approvalResponse,
  'Invalid approval response.',
);
/** Null when nobody waits for the approval any more. */
export const decodeWaitingApproval: Decoder<AgentApproval | null> = decoder(nullable(agentApproval), 'Invalid approval.');

/**
 * Answers go by `promptAnswerLists` here, but by `promptAnswers` in the browser dock's
 * `answer-prompt` action; the two rules are not interchangeable.
 */
const promptResponse = record({ requestId, answers: promptAnswerLists });
export interface PromptResponse extends TypeOf<typeof promptResponse> {}
export const parsePromptResponse: Decoder<PromptResponse> = decoder<PromptResponse>(promptResponse, 'Invalid prompt response.');
