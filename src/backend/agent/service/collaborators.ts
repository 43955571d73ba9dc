import type { ProviderId } from '@tevu/contracts/agents';
import type { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import type { Preferences } from '../../core/preferences/preferences.ts';
import type { TevuDatabase } from '../../database/tevu-database.ts';
import type { DelegationApprovals } from '../../mailbox/delegation/approvals.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { QueueControls } from '../../mailbox/queue-controls.ts';
import type { ProviderRuntime } from '../../providers/runtime/provider-runtime.ts';
import type { SpaceSidebarLayouts } from '../../spaces/sidebar-layouts/space-sidebar-layouts.ts';
import type { AttentionRegistry } from '../attention/attention-registry.ts';
import type { Agents } from '../roster/agents.ts';
import type { BackgroundWork } from '../runtime-snapshot/background-work.ts';
import type { ContextStates } from '../runtime-snapshot/context-states.ts';
import type { AgentTasks } from '../tasks/agent-tasks.ts';
import type { AgentThreadStore } from '../tasks/agent-thread-store.ts';
import type { Turns } from '../turns/turns.ts';
import type { UsageLimits } from '../usage-limits/usage-limit-gate.ts';
import type { AgentEvents } from './agent-events.ts';
import type { AgentSteps } from './agent-steps.ts';

/** What the person chose when the application was set up. */
export interface PreferredRuntime {
  readonly provider: ProviderId;
  readonly model: string | null;
}

/** The services behind the one door to agents. Each owns its state; the door owns none. */
export interface AgentCollaborators {
  readonly agents: Agents;
  readonly attention: AttentionRegistry;
  readonly backgroundWork: BackgroundWork;
  readonly contextStates: ContextStates;
  readonly conversations: Conversations;
  readonly database: TevuDatabase;
  readonly delegations: DelegationApprovals;
  readonly events: AgentEvents;
  readonly layouts: SpaceSidebarLayouts;
  readonly mailbox: MailboxStore;
  readonly preferences: Pick<Preferences, 'agentDefaults' | 'approvalAutomation' | 'busyMessageMode' | 'language'>;
  readonly preferredRuntime: Effect.Effect<PreferredRuntime>;
  readonly providers: ProviderRuntime;
  readonly queue: QueueControls;
  /** Ends when every provider that is on had its try. */
  readonly startProviders: Effect.Effect<void>;
  readonly steps: AgentSteps;
  readonly tasks: AgentTasks;
  readonly threads: AgentThreadStore;
  readonly turns: Turns;
  readonly usageLimits: UsageLimits;
}
