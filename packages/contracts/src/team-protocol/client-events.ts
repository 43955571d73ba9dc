/** What a member says over the events connection. It has one form in all versions. */
import {
  boolean,
  type Decoder,
  decoder,
  filled,
  identifier,
  list,
  nullable,
  optional,
  type TypeOf,
  variants,
} from '../decoder-kit.ts';
import { toCurrentAgentKeys, toWireAgentKeys } from './vocabulary.ts';

const events = variants('type', {
  'runtime-snapshot-request': {},
  /** Replaces what the host knew of the member's program. */
  'agent-event-scope': { includeConversations: boolean, capabilities: optional(list(filled(64))) },
  'team-typing': { agentId: nullable(identifier), typing: boolean },
  'team-direct-typing': { recipientMemberId: identifier, typing: boolean },
});
export type TeamClientEvent = TypeOf<typeof events>;
const TYPES: ReadonlySet<unknown> = new Set([
  'runtime-snapshot-request',
  'agent-event-scope',
  'team-typing',
  'team-direct-typing',
] satisfies TeamClientEvent['type'][]);

const read: Decoder<TeamClientEvent> = decoder(events, 'Invalid Team protocol v1 client event.');
/** Null for an event of a newer member. */
export const decodeClientEvent = (value: unknown): TeamClientEvent | null => {
  const type = typeof value === 'object' && value !== null && 'type' in value ? value.type : undefined;
  return typeof type === 'string' && !TYPES.has(type) ? null : read(toCurrentAgentKeys(value));
};
export const encodeClientEvent = (event: TeamClientEvent): string => JSON.stringify(toWireAgentKeys(event));
