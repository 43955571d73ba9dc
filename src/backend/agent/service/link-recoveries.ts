import { randomUUID } from 'node:crypto';
import { isProviderId, type ProviderId } from '@tevu/contracts/agents';
import type { LinkRecoveryEvent } from '@tevu/contracts/conversation-snapshot';
import type { LinkState } from '@tevu/contracts/link-state';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { AgentStore } from '../roster/agent-store.ts';
import type { AgentEvents } from './agent-events.ts';

const REMEMBERED = 200;

interface Ports {
  readonly agents: Pick<AgentStore, 'list'>;
  readonly events: AgentEvents;
  readonly mailbox: Pick<MailboxStore, 'hasUnfinishedDelivery'>;
}

/** Outages of models that have ended. The chats whose work they held up show them, for as long as the application runs. */
export class LinkRecoveries {
  readonly #ports: Ports;
  readonly #outages = new Map<ProviderId, { readonly since: number; readonly heldUp: Set<string> }>();
  readonly #ended: LinkRecoveryEvent[] = [];

  constructor(ports: Ports) {
    this.#ports = ports;
    ports.events.subscribe((event) => {
      if (event.type !== 'status') return;
      for (const { id, modelLink } of event.status.providers ?? []) if (isProviderId(id)) this.#follow(id, modelLink);
    });
  }

  of(agentId: string, threadId: string | null): LinkRecoveryEvent[] {
    return this.#ended.filter(({ targets }) =>
      targets.some((target) => target.agentId === agentId && target.threadId === threadId),
    );
  }

  #follow(id: ProviderId, modelLink: LinkState = { phase: 'ok' }): void {
    const outage = this.#outages.get(id);
    if (modelLink.phase === 'reconnecting' || modelLink.phase === 'failed') {
      const since = modelLink.phase === 'reconnecting' ? modelLink.since : Date.now();
      const { heldUp } = outage ?? { heldUp: new Set() };
      for (const agent of this.#agentsOf(id)) if (this.#ports.mailbox.hasUnfinishedDelivery(agent.id)) heldUp.add(agent.id);
      if (outage === undefined) this.#outages.set(id, { since, heldUp });
      return;
    }
    this.#outages.delete(id);
    if (outage !== undefined && modelLink.phase === 'recovered') this.#tell(id, modelLink.subject, outage);
  }

  #tell(provider: ProviderId, subject: string, { since, heldUp }: { since: number; heldUp: ReadonlySet<string> }): void {
    const targets = this.#agentsOf(provider).flatMap(({ id: agentId, threadId }) =>
      heldUp.has(agentId) ? { agentId, threadId } : [],
    );
    if (targets.length === 0) return;
    const recovery: LinkRecoveryEvent = {
      id: randomUUID(),
      sourceId: LOCAL_SERVER_ID,
      layer: 'model',
      providerId: provider,
      subject,
      startedAt: since,
      recoveredAt: Math.max(since, Date.now()),
      targets,
    };
    this.#ended.push(recovery);
    this.#ended.splice(0, this.#ended.length - REMEMBERED);
    this.#ports.events.emit({ type: 'link-recovery', ...recovery });
  }

  #agentsOf(provider: ProviderId) {
    return this.#ports.agents.list().filter((agent) => agent.provider === provider);
  }
}
