import { type AgentSummary, DEFAULT_PROVIDER_ACCOUNT, type ProviderAccountId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { ClaudeRoute } from '../../mailbox/records.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { ClaudeRoutes } from '../../neighbours/claude-routes.ts';
import { agentOf, type TurnAgents } from './collaborators.ts';

type RoutedAgent = Pick<AgentSummary, 'id' | 'provider' | 'providerAccountId'>;

export interface DeliveryRoutePorts {
  readonly agents: Pick<TurnAgents, 'list'>;
  readonly mailbox: Pick<MailboxStore, 'protectedClaudeCanDispatch'>;
  readonly claude: ClaudeRoutes;
  /** This run of the application; an admission holds for one. */
  readonly hostRunId: string;
  readonly memberMayUse: (memberId: string, agentId: string) => boolean;
}

const isClaude = ({ provider }: RoutedAgent): boolean => provider === 'claude';
const accountOf = ({ providerAccountId }: RoutedAgent): ProviderAccountId => providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT;

/**
 * A message to Claude goes out on the route that held when it was sent, or not at all: meanwhile the agent may have moved to
 * another account, or its sender lost access.
 */
export class DeliveryRoutes {
  readonly #ports: DeliveryRoutePorts;

  constructor(ports: DeliveryRoutePorts) {
    this.#ports = ports;
  }

  /** Kept with each new delivery. Nothing for agents of other providers; null when the route cannot be read. */
  capture(agentId: string): ClaudeRoute | null | undefined {
    const agent = agentOf(this.#ports.agents, agentId);
    if (agent === null || !isClaude(agent)) return undefined;
    const accountId = accountOf(agent);
    try {
      return { accountId, revision: this.#ports.claude.directRevision(accountId) };
    } catch {
      return null;
    }
  }

  /** Throws when the delivery may not go out now. The agent may be an older record than the store's. */
  assertDelivery(agent: RoutedAgent, context: DeliveryContext | null): void {
    const { agents, claude } = this.#ports;
    const current = agentOf(agents, agent.id);
    if (current === null) throw new Error('The agent is no longer available.');
    const hasMoved = agent.provider !== current.provider || accountOf(agent) !== accountOf(current);
    if (hasMoved && (isClaude(agent) || isClaude(current))) throw new Error('The Claude account changed before delivery.');
    if (context?.protectedClaude !== undefined) {
      this.#assertAdmitted(claude, current, context);
      return;
    }
    for (const one of [agent, current]) if (isClaude(one)) claude.assertPlainDelivery(one);
    if (context !== null) assertSameRoute(claude, current, context.claudeRoute);
  }

  #assertAdmitted(
    claude: ClaudeRoutes,
    agent: RoutedAgent,
    { delivery, protectedClaude, senderMemberId }: DeliveryContext,
  ): void {
    const { mailbox, hostRunId, memberMayUse } = this.#ports;
    const mayUse = senderMemberId === undefined || memberMayUse(senderMemberId, agent.id);
    if (!mayUse || claude.isRevoked(delivery.id) || !mailbox.protectedClaudeCanDispatch(delivery.id)) {
      throw new Error(sourceText('error.host.teamAccessUnavailable'));
    }
    const isOfNow =
      isClaude(agent) &&
      protectedClaude?.admission.accountId === accountOf(agent) &&
      protectedClaude.hostRunId === hostRunId &&
      protectedClaude.handedToSdk !== true;
    if (!isOfNow) throw new Error('This Claude delivery needs a new explicit send.');
    claude.assertSendAdmission(protectedClaude.admission);
  }
}

/** A message from before its agent was on Claude goes only where nothing was ever set up anew. */
const assertSameRoute = (claude: ClaudeRoutes, agent: RoutedAgent, captured: ClaudeRoute | null | undefined): void => {
  const isSame =
    captured !== null &&
    (captured === undefined || (isClaude(agent) && accountOf(agent) === captured.accountId)) &&
    (!isClaude(agent) || claude.directRevision(accountOf(agent)) === (captured?.revision ?? 0));
  if (!isSame) throw new Error('The Claude route changed after this message entered the queue.');
};
