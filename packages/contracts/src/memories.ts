/** What an agent remembers, and which of it every conversation is given. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  filled,
  identifier,
  list,
  literal,
  nullable,
  oneOf,
  type Predicate,
  position,
  type Rule,
  record,
  type TypeOf,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

const entry = record({
  id: identifier,
  text: filled(INPUT_LIMITS.agentMemoryText),
  origin: oneOf(['automatic', 'manual']),
  /** The turn that the memory came from. */
  sourceTurnId: nullable(identifier),
  createdAt: anyText,
  updatedAt: anyText,
});
export interface MemoryEntry extends TypeOf<typeof entry> {}
export const memoryEntry: Rule<MemoryEntry> = entry;
export const isMemoryEntry: Predicate<MemoryEntry> = entry.is;

const selection = record({
  memoryId: identifier,
  /** Essential memories go into every conversation and share the budget; searchable ones are looked up. */
  inclusion: oneOf(['essential', 'searchable']),
  /** A person chose the inclusion, so the agent keeps its hands off. */
  userControlled: boolean,
  revision: count,
});
export interface AgentMemorySelection extends TypeOf<typeof selection> {}
export const agentMemorySelection: Rule<AgentMemorySelection> = selection;
export const isAgentMemorySelection: Predicate<AgentMemorySelection> = selection.is;

export const MEMORY_CONTEXT_BUDGET_BYTES = 8192;
const selectionState = record({
  selections: list(agentMemorySelection, Number.POSITIVE_INFINITY, { distinct: (choice) => choice.memoryId }),
  usedBytes: count,
  budgetBytes: literal(MEMORY_CONTEXT_BUDGET_BYTES),
});
export interface AgentMemorySelectionState extends TypeOf<typeof selectionState> {}
export const agentMemorySelectionState: Rule<AgentMemorySelectionState> = where(
  selectionState as Rule<AgentMemorySelectionState>,
  (state) => state.usedBytes <= state.budgetBytes,
);
export const isAgentMemorySelectionState: Predicate<AgentMemorySelectionState> = agentMemorySelectionState.is;

/** After how many turns a host reviews an agent's memories; 0 never does. */
export const decodeHostMemoryReview: Decoder<{ interval: number; choices: number[] }> = decoder(
  record({ interval: count, choices: list(count) }),
  'Invalid memory review setting.',
);
/** The most memories that an agent keeps on a host. */
export const decodeHostAgentMemoryLimit: Decoder<{ limit: number; choices: number[] }> = decoder(
  record({ limit: position, choices: list(position) }),
  'Invalid agent memory limit.',
);
