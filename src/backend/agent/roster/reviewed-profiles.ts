import type { AgentProfileDraft } from '@tevu/contracts/agent-profiles';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { SidebarLayoutStore } from '../../spaces/sidebar-layouts/sidebar-layout-store.ts';
import type { AgentStore } from './agent-store.ts';
import type { AgentWorkspaces, CreationOptions } from './agent-workspaces.ts';
import { profileChanges, type StoredAgent, withChanges } from './stored-agent.ts';

const { sync } = causeHelpers(StoredStateFailure);

export interface ProfileSave {
  /** A repeated save with the same id is the same save. */
  readonly operationId: string;
  readonly draft: AgentProfileDraft;
  /** Absent for a new agent. */
  readonly agentId?: string;
  readonly runtime?: Pick<StoredAgent, 'provider' | 'model' | 'reasoningEffort'>;
  /** Of the space that the request acts in. */
  readonly layouts: SidebarLayoutStore;
}
export interface SavedProfile {
  readonly agent: StoredAgent;
  readonly layout: SidebarLayoutSnapshot;
  /** The agent before the save; null for a new one. */
  readonly previous: StoredAgent | null;
}

export interface ReviewedProfilesOptions {
  readonly agents: AgentStore;
  readonly database: DatabaseCore;
  readonly workspaces: AgentWorkspaces;
}

/** Profiles that a person has looked over: each is saved once, together with the agent's place in the sidebar. */
export class ReviewedProfiles {
  readonly #agents: AgentStore;
  readonly #database: DatabaseCore;
  readonly #workspaces: AgentWorkspaces;
  readonly #permit = Semaphore.makeUnsafe(1);

  constructor({ agents, database, workspaces }: ReviewedProfilesOptions) {
    this.#agents = agents;
    this.#database = database;
    this.#workspaces = workspaces;
  }

  /** The agent that the operation saved, if it did. */
  saved(operationId: string): string | null {
    const result = this.#database.commandResult(commandOf(operationId));
    return isDynamicRecord(result) && isString(result.agentId) ? result.agentId : null;
  }

  /** `prepare` and `space` are for a new agent. */
  save<Failure = never>(
    save: ProfileSave,
    options: CreationOptions<Failure> = {},
  ): Effect.Effect<SavedProfile, StoredStateFailure | Failure> {
    const run = Effect.suspend(() => {
      const savedId = this.saved(save.operationId);
      if (savedId !== null) return sync(() => this.#repeated(save, savedId));
      return save.agentId === undefined ? this.#create(save, options) : this.#change(save, save.agentId, options);
    });
    return this.#permit.withPermit(run).pipe(Effect.withSpan('ReviewedProfiles.save'));
  }

  #repeated({ agentId, layouts }: ProfileSave, savedId: string): SavedProfile {
    if (agentId !== undefined && agentId !== savedId) throw new Error(sourceText('error.agent.saveOtherAgent'));
    const agent = this.#agents.require(savedId);
    return { agent, layout: layouts.snapshot, previous: agent };
  }

  #create<Failure>(save: ProfileSave, { prepare, ...write }: CreationOptions<Failure>) {
    return this.#workspaces.inNewFolder((blank) => {
      const profile = withChanges(blank, { ...profileChanges(save.draft), ...save.runtime });
      const agent = { ...profile, updatedAt: new Date().toISOString() };
      return Effect.andThen(
        prepare?.(agent) ?? Effect.void,
        this.#commit(save, agent.id, () => this.#agents.add(agent, write)),
      );
    });
  }

  #change(save: ProfileSave, agentId: string, { atCommit }: CreationOptions<unknown>) {
    return this.#commit(save, agentId, () => {
      this.#agents.update({ agentId, ...save.runtime });
      const agent = this.#agents.applyProfile(agentId, save.draft);
      atCommit?.(agent);
    });
  }

  #commit({ draft, layouts, operationId }: ProfileSave, agentId: string, write: () => void) {
    const saved = { aggregateType: 'agent-profiles', aggregateId: agentId, eventType: 'agent-profile.saved' };
    const previous = this.#agents.get(agentId);
    const commit = () =>
      this.#database.dispatch(commandOf(operationId), [{ ...saved, payload: { agentId } }], () => {
        write();
        return { agentId };
      });
    return Effect.map(layouts.assignWith(agentId, draft.sectionId, commit), ({ layout }) => ({
      agent: this.#agents.require(agentId),
      layout,
      previous,
    }));
  }
}

const commandOf = (operationId: string): string => `agent-profile:${operationId}`;
