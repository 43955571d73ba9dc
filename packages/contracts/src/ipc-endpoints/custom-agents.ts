/*
 * Lists, checks and changes custom agents on this installation, with decoders in both directions.
 * Both save and delete answer through decodeCustomAgentRestart, not with summaries, so a page has
 * to call list to see the new ones.
 */
import {
  decodeCustomAgentCheckResult,
  decodeCustomAgentRestart,
  decodeCustomAgentSummaries,
  decodeCustomAgentUsages,
  parseCheckCustomAgent,
  parseDeleteCustomAgent,
  parseSaveCustomAgent,
} from '../custom-agents.ts';
import { decodeNothing, request } from './endpoint.ts';

export const customAgentsEndpoints = {
  list: request('plain', 'any', { payload: decodeNothing, answer: decodeCustomAgentSummaries }),
  usage: request('plain', 'any', { payload: decodeNothing, answer: decodeCustomAgentUsages }),
  save: request('plain', 'any', { payload: parseSaveCustomAgent, answer: decodeCustomAgentRestart }),
  delete: request('plain', 'any', { payload: parseDeleteCustomAgent, answer: decodeCustomAgentRestart }),
  check: request('plain', 'any', { payload: parseCheckCustomAgent, answer: decodeCustomAgentCheckResult }),
} as const;
