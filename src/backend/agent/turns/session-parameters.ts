/** What an agent program is told when it starts or loads a session, and with each turn. */
import { createHash } from 'node:crypto';
import type { AgentSummary } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import {
  codexApprovalPolicy,
  codexApprovalsReviewer,
  codexSandboxMode,
  codexSandboxPolicy,
  codexServiceTier,
  codexTurnReach,
  sessionSettingsOverrides,
  workspaceWritableRoots,
} from '../../providers/clients/codex/codex-turn-settings.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import type { SessionContext, TurnHooks, TurnProviders } from './collaborators.ts';
import { ThreadOperationFailed } from './session-files.ts';

const { io } = causeHelpers(ThreadOperationFailed);

interface Ports {
  readonly context: SessionContext;
  readonly providers: Pick<TurnProviders, 'models'>;
  readonly hooks: Pick<TurnHooks, 'approvalMode' | 'sharedRoot'>;
}
interface Place {
  readonly threadId: string;
  readonly isSideThread: boolean;
}

export class SessionParameters {
  readonly #ports: Ports;

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  /** Of `thread/start`. */
  start(agent: AgentSummary, client: AgentProviderClient, place: Place): Effect.Effect<object, ThreadOperationFailed> {
    return Effect.map(this.#ofSession(agent, client, place), (shared) => ({
      ...shared,
      serviceName: 'tevu',
      dynamicTools: this.#ports.context.dynamicTools(),
    }));
  }

  /** Of `thread/resume`. Codex keeps the tools and the instructions that a session began with. */
  resume(
    agent: AgentSummary,
    client: AgentProviderClient,
    place: Place,
    externalThreadId: string,
  ): Effect.Effect<object, ThreadOperationFailed> {
    return Effect.map(this.#ofSession(agent, client, place), (shared) => ({
      threadId: externalThreadId,
      ...shared,
      ...(client.provider !== 'codex' && { dynamicTools: this.#ports.context.dynamicTools() }),
    }));
  }

  /** Of `turn/start`, but for what the turn reads. */
  turn(agent: AgentSummary, client: AgentProviderClient): object {
    const { context, hooks, providers } = this.#ports;
    const mode = hooks.approvalMode(agent.id);
    const sharedRoot = hooks.sharedRoot();
    return {
      model: agent.model,
      effort: agent.reasoningEffort,
      sessionSettings: sessionSettingsOverrides(agent),
      cwd: agent.workspacePath,
      runtimeWorkspaceRoots: workspaceWritableRoots(agent, sharedRoot),
      approvalPolicy: codexApprovalPolicy(agent, mode),
      ...(client.provider === 'codex'
        ? { ...codexTurnReach(agent, sharedRoot, mode, context.isServer), ...codexServiceTier(agent, providers.models.current) }
        : { sandboxPolicy: codexSandboxPolicy(agent, sharedRoot, mode), ...this.#limits(agent, client) }),
    };
  }

  /** Changes with all that Codex keeps from the start of a session: the tools, and who the agent is. */
  startFingerprint(agent: AgentSummary): string {
    const { context } = this.#ports;
    return createHash('sha256')
      .update(JSON.stringify([context.dynamicTools(), context.standing(agent)]))
      .digest('hex');
  }

  /** What Codex hears as a sandbox and a reviewer, in the words of the other programs. */
  #limits(agent: AgentSummary, client: AgentProviderClient): object {
    if (client.provider === 'codex') return {};
    const mode = this.#ports.hooks.approvalMode(agent.id);
    return { workspaceOnly: agent.access === 'workspace', approvalReview: mode === 'approve-for-me' };
  }

  #ofSession(agent: AgentSummary, client: AgentProviderClient, place: Place): Effect.Effect<object, ThreadOperationFailed> {
    const { context, hooks } = this.#ports;
    const mode = hooks.approvalMode(agent.id);
    return Effect.map(
      io(() => context.instructions(agent, place)),
      (instructions) => ({
        model: agent.model,
        effort: agent.reasoningEffort,
        cwd: agent.workspacePath,
        runtimeWorkspaceRoots: workspaceWritableRoots(agent, hooks.sharedRoot()),
        approvalPolicy: codexApprovalPolicy(agent, mode),
        sandbox: codexSandboxMode(agent, mode),
        approvalsReviewer: codexApprovalsReviewer(mode),
        ...this.#limits(agent, client),
        ...instructions,
      }),
    );
  }
}
