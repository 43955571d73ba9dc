import type { AgentProviderClient } from '../providers/clients/contract.ts';

interface ProviderThread {
  readonly agentId: string;
  readonly threadId: string;
  client: AgentProviderClient | null;
}

/** The agent and the chat that a program's thread serves. */
export interface ThreadScope {
  readonly agentId: string;
  /** The public thread. */
  readonly threadId: string;
}

/** Which thread of an agent program serves which chat, and which client has it loaded. Programs give these ids, so they are looked up only. */
export class ProviderThreads {
  readonly #threads = new Map<string, ProviderThread>();
  readonly #routineSessions = new Map<string, string>();

  bindThread(externalThreadId: string, agentId: string, threadId: string): void {
    const client = this.#threads.get(externalThreadId)?.client ?? null;
    this.#threads.set(externalThreadId, { agentId, threadId, client });
  }

  unbindThread(externalThreadId: string): void {
    this.#threads.delete(externalThreadId);
    this.#routineSessions.delete(externalThreadId);
  }

  publicThreadId(externalThreadId: string): string | null {
    return this.#threads.get(externalThreadId)?.threadId ?? null;
  }

  agentForThread(externalThreadId: string): string | null {
    return this.#threads.get(externalThreadId)?.agentId ?? null;
  }

  /** The client has the bound thread open: its next turn needs no resume. */
  loadThread(externalThreadId: string, client: AgentProviderClient): void {
    const thread = this.#threads.get(externalThreadId);
    if (thread === undefined) throw new Error('A thread must be bound before it is loaded.');
    thread.client = client;
  }

  unloadThread(externalThreadId: string): void {
    const thread = this.#threads.get(externalThreadId);
    if (thread !== undefined) thread.client = null;
  }

  /** After a change of what the agent is told when a session is loaded. */
  unloadAgentThreads(agentId: string): void {
    for (const thread of this.#threads.values()) if (thread.agentId === agentId) thread.client = null;
  }

  unloadClientThreads(client: AgentProviderClient): void {
    for (const thread of this.#threads.values()) if (thread.client === client) thread.client = null;
  }

  loadedClientFor(externalThreadId: string): AgentProviderClient | null {
    return this.#threads.get(externalThreadId)?.client ?? null;
  }

  /** Null unless this very client has the thread loaded. */
  openThreadScope(externalThreadId: string, client: AgentProviderClient): ThreadScope | null {
    const thread = this.#threads.get(externalThreadId);
    return thread?.client === client ? { agentId: thread.agentId, threadId: thread.threadId } : null;
  }

  /** The session runs one of the agent's routines, beside the session of its chat. */
  markRoutineSession(externalThreadId: string, agentId: string): void {
    this.#routineSessions.set(externalThreadId, agentId);
  }

  routineSession(agentId: string): string | null {
    for (const [externalThreadId, owner] of this.#routineSessions) if (owner === agentId) return externalThreadId;
    return null;
  }

  isRoutineSession(externalThreadId: string): boolean {
    return this.#routineSessions.has(externalThreadId);
  }

  forgetAgent(agentId: string): void {
    for (const [externalThreadId, thread] of this.#threads) {
      if (thread.agentId === agentId) this.unbindThread(externalThreadId);
    }
    for (const [externalThreadId, owner] of this.#routineSessions) {
      if (owner === agentId) this.#routineSessions.delete(externalThreadId);
    }
  }
}
