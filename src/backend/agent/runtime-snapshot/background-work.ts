import type { AgentEvent } from '@tevu/contracts/agent-events';
import { type AgentBackgroundWork, isAgentBackgroundWork } from '@tevu/contracts/runtime-snapshot';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import type { BackgroundWorkList } from '../turns/collaborators.ts';

type Items = AgentBackgroundWork['items'];
interface ReportedWork {
  readonly client: AgentProviderClient;
  readonly work: AgentBackgroundWork;
}

/** What agent programs keep running beside their turns, as each of them told last. Nothing of it outlives its program. */
export class BackgroundWork implements BackgroundWorkList {
  readonly #emit: (event: AgentEvent) => void;
  readonly #reported = new Map<string, ReportedWork>();

  constructor({ emit }: { readonly emit: (event: AgentEvent) => void }) {
    this.#emit = emit;
  }

  /** An empty list ends only what the same program had told of. */
  replace(client: AgentProviderClient, agentId: string, threadId: string, items: Items): void {
    const work = { agentId, threadId, items };
    const key = JSON.stringify([agentId, threadId]);
    const before = this.#reported.get(key);
    if (!isAgentBackgroundWork(work)) return;
    if (items.length > 0) this.#reported.set(key, { client, work });
    else if (before?.client === client) this.#reported.delete(key);
    else return;
    this.#emit({ type: 'background-work-changed', ...work });
  }

  clientEnded(client: AgentProviderClient): void {
    for (const [key, { client: owner, work }] of this.#reported) {
      if (owner !== client) continue;
      this.#reported.delete(key);
      this.#emit({ type: 'background-work-changed', ...work, items: [] });
    }
  }

  snapshot(): AgentBackgroundWork[] {
    return structuredClone(Array.from(this.#reported.values(), ({ work }) => work));
  }
}
