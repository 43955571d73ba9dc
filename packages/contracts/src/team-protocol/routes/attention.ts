import {
  decodeWaitingApproval,
  parseApprovalResponse,
  parsePromptResponse,
  parseWaitingRequest,
} from '../../attention-requests.ts';
import { done } from './bodies.ts';
import { family, onFoundAgents, post } from './route.ts';

/** What members answer to agents that wait for a person. */
export const respondRoutes = family(
  { base: '/v1/respond', space: true },
  {
    prompt: post(onFoundAgents('chat'), { request: parsePromptResponse, answer: done, released: { request: 'promptAnswer' } }),
    approval: post(onFoundAgents('chat'), {
      request: parseApprovalResponse,
      answer: done,
      released: { request: 'approvalAnswer' },
    }),
    readApproval: post(onFoundAgents('chat'), { request: parseWaitingRequest, answer: decodeWaitingApproval }),
  },
);
