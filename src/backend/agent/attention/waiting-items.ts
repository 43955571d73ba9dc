import { randomUUID } from 'node:crypto';
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import type { RoutineScheduler } from '../../neighbours/routines.ts';
import type { AgentProviderClient, ProgramRequest } from '../../providers/clients/contract.ts';

/** Where something waits: an agent, one of its chats, the turn that asked. */
export interface AttentionPlace {
  readonly agentId: string;
  readonly threadId: string;
  readonly turnId: string;
}

/** Something that an agent asked and that waits for a person. */
export interface WaitingItem extends AttentionPlace {
  readonly kind: 'approval' | 'prompt';
  /** Made here: programs number their requests alike, so their ids would let one agent's item pass for another's. */
  readonly requestId: string;
  readonly client: AgentProviderClient;
  readonly request: ProgramRequest;
  /** Ends it without an answer. */
  readonly withdraw: () => void;
}

export interface WaitingItemPorts {
  readonly routines: Pick<RoutineScheduler, 'markNeedsAttention' | 'markRunningForTurn'>;
  readonly emit: (event: AgentEvent) => void;
  readonly emitRuntimeSnapshot: () => void;
}

export const newRequestId = (): string => randomUUID();

/** Older requests name their thread in another way. */
export const programThread = (params: unknown): string | null => {
  const thread = isDynamicRecord(params) ? (params.threadId ?? params.conversationId) : null;
  return isString(thread) && thread !== '' ? thread : null;
};
export const programTurn = (params: unknown): string | null =>
  isDynamicRecord(params) && isString(params.turnId) && params.turnId !== '' ? params.turnId : null;

export const askedByHelper = (params: unknown): boolean => isDynamicRecord(params) && isString(params.helperThreadId);

/** Null when the request belongs to no chat. */
export const placeOf = (
  { threads }: Pick<ConversationRuntime, 'threads'>,
  params: unknown,
  turnId: string | null = programTurn(params),
): AttentionPlace | null => {
  const externalThreadId = programThread(params);
  if (externalThreadId === null || turnId === null) return null;
  const agentId = threads.agentForThread(externalThreadId);
  const threadId = threads.publicThreadId(externalThreadId);
  return agentId === null || threadId === null ? null : { agentId, threadId, turnId };
};

/** More than anybody answers. An agent that asks on in a loop must leave room for the others. */
const MOST_OF_AN_AGENT = 100;

/** Everything that waits for a person, in the order in which it was asked. The first that ends an item wins. */
export class WaitingItems<Item extends WaitingItem> {
  readonly #ports: WaitingItemPorts;
  readonly #items = new Map<string, Item>();

  constructor(ports: WaitingItemPorts) {
    this.#ports = ports;
  }

  all(): Item[] {
    return [...this.#items.values()];
  }

  get(requestId: RequestId): Item | null {
    return this.#items.get(String(requestId)) ?? null;
  }

  /** Whether the agent waits for so much that it may ask nothing more. */
  isFull(agentId: string): boolean {
    let count = 0;
    for (const item of this.#items.values()) if (item.agentId === agentId) count += 1;
    return count >= MOST_OF_AN_AGENT;
  }

  /** Whether the turn asked the very same already. The same request of another turn ends, for its program moved on. */
  isRepeat(client: AgentProviderClient, { id }: ProgramRequest, turnId: string): boolean {
    const earlier = this.all().find((item) => item.client === client && item.request.id === id);
    if (earlier?.turnId === turnId) return true;
    earlier?.withdraw();
    return false;
  }

  add(item: Item, event: AgentEvent): void {
    const { requestId, request, turnId } = item;
    this.#items.set(requestId, item);
    this.#ports.routines.markNeedsAttention(turnId);
    this.#ports.emit(event);
    if (request.signal?.aborted) this.#programStoppedWaiting(requestId);
    else request.signal?.addEventListener('abort', () => this.#programStoppedWaiting(requestId), { once: true });
  }

  /** Takes the item away; false when somebody else already did. */
  remove({ requestId, agentId, kind }: Item): boolean {
    if (!this.#items.delete(requestId)) return false;
    this.#ports.emit({ type: 'agent-input-resolved', kind, requestId, agentId });
    return true;
  }

  goesOn({ turnId }: Item): void {
    this.#ports.routines.markRunningForTurn(turnId);
    this.#ports.emitRuntimeSnapshot();
  }

  #programStoppedWaiting(requestId: string): void {
    const item = this.#items.get(requestId);
    if (item === undefined) return;
    item.withdraw();
    this.goesOn(item);
  }
}
