import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AgentProfileDraft } from '@tevu/contracts/agent-profiles';
import { newAgentId } from '@tevu/contracts/agents';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import type { DatabaseCore } from '../database/database-core.ts';
import { causeHelpers } from '../effect-boundary.ts';
import { createTevuLogger } from '../logger.ts';
import type { SidebarLayoutStore } from '../sidebar-layouts/sidebar-layout-store.ts';
import type { SpaceWriteScope } from '../spaces/ownership.ts';
import { StoredStateFailure } from '../stored-state-failure.ts';
import { type AgentFolders, isGeneratedAgentId } from './agent-folders.ts';
import type { AgentStore } from './agent-store.ts';
import { type AgentChanges, newAgent, profileChanges, type StoredAgent, withChanges } from './stored-agent.ts';

const logger = createTevuLogger('agents');
const { io, sync } = causeHelpers(StoredStateFailure);

/** Whatever is left out gets its default, the model too: choose it first. */
export type NewAgent = AgentChanges & Pick<StoredAgent, 'name' | 'avatarSeed' | 'avatarHue'>;

export interface CreationOptions<Failure = never> {
  /** The space that it goes into; without one the default space. */
  readonly space?: SpaceWriteScope;
  /** Runs with the workspace folder there and nothing stored yet. What fails here leaves nothing behind. */
  readonly prepare?: (agent: StoredAgent) => Effect.Effect<unknown, Failure>;
  /** Runs inside the write, for what must come with the agent. Its throw undoes all. */
  readonly atCommit?: (agent: StoredAgent) => void;
}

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

export interface AgentWorkspacesOptions {
  readonly agents: AgentStore;
  readonly database: DatabaseCore;
  readonly folders: AgentFolders;
}

/**
 * Agents come and go together with their folders. One write of the list decides whether an agent exists, and the folders follow
 * it. A mark, made before the first folder and before the write, tells the next start whose folders are still to follow.
 */
export class AgentWorkspaces {
  readonly #agents: AgentStore;
  readonly #database: DatabaseCore;
  readonly #folders: AgentFolders;
  readonly #profileSaves = Semaphore.makeUnsafe(1);
  /** Marks of an earlier run; those of this one are made and taken away below. */
  readonly #leftOver: readonly string[];

  constructor({ agents, database, folders }: AgentWorkspacesOptions) {
    this.#agents = agents;
    this.#database = database;
    this.#folders = folders;
    mkdirSync(folders.unsettled, { recursive: true, mode: 0o700 });
    this.#leftOver = readdirSync(folders.unsettled).filter(isGeneratedAgentId);
  }

  /** Once at the start. What goes wrong with a folder costs no agent. */
  recover(): Effect.Effect<void> {
    const { workspaces, shared, downloads } = this.#folders;
    return Effect.forEach([workspaces, shared, downloads], makeFolder, { discard: true }).pipe(
      Effect.catch(({ cause }) => Effect.sync(() => logger.error('The folders of the agents could not be made.', cause))),
      Effect.andThen(Effect.forEach(this.#leftOver, (agentId) => this.#settle(agentId), { discard: true })),
      Effect.withSpan('AgentWorkspaces.recover'),
    );
  }

  create<Failure = never>(
    input: NewAgent,
    { space, prepare, atCommit }: CreationOptions<Failure> = {},
  ): Effect.Effect<StoredAgent, StoredStateFailure | Failure> {
    return this.#inNewFolder((blank) => {
      const agent = withChanges(blank, input);
      const add = sync(() => {
        this.#agents.add(agent, { claim: space && { scope: space, agentId: agent.id }, atCommit: () => atCommit?.(agent) });
        return agent;
      });
      return Effect.andThen(prepare?.(agent) ?? Effect.void, add);
    }).pipe(Effect.withSpan('AgentWorkspaces.create'));
  }

  /** The agent with its rows, but for its mail, then its folders. Null when there was only something left over of it. */
  delete(agentId: string): Effect.Effect<StoredAgent | null, StoredStateFailure> {
    const remove = sync(() => {
      const agent = this.#agents.get(agentId);
      this.#agents.remove(agentId);
      return agent;
    });
    return this.#settling(agentId, remove).pipe(Effect.withSpan('AgentWorkspaces.delete'));
  }

  /** What the operation saved, if it did. */
  savedProfile(operationId: string): { readonly agentId: string } | null {
    const result = this.#database.commandResult(profileCommand(operationId));
    return isDynamicRecord(result) && isString(result.agentId) ? { agentId: result.agentId } : null;
  }

  saveProfile<Failure = never>(
    save: ProfileSave,
    options: CreationOptions<Failure> = {},
  ): Effect.Effect<SavedProfile, StoredStateFailure | Failure> {
    const run = Effect.suspend(() => {
      const saved = this.savedProfile(save.operationId);
      if (saved) return sync(() => this.#repeatedSave(save, saved.agentId));
      return save.agentId === undefined ? this.#saveNew(save, options) : this.#saveChanged(save, save.agentId, options);
    });
    return this.#profileSaves.withPermit(run).pipe(Effect.withSpan('AgentWorkspaces.saveProfile'));
  }

  #repeatedSave({ agentId, layouts }: ProfileSave, savedId: string): SavedProfile {
    if (agentId !== undefined && agentId !== savedId) throw new Error(sourceText('error.agent.saveOtherAgent'));
    const agent = this.#agents.require(savedId);
    return { agent, layout: layouts.snapshot, previous: agent };
  }

  #saveNew<Failure>(
    save: ProfileSave,
    { space, prepare, atCommit }: CreationOptions<Failure>,
  ): Effect.Effect<SavedProfile, StoredStateFailure | Failure> {
    return this.#inNewFolder((blank) => {
      const agent = { ...withChanges(blank, { ...profileChanges(save.draft), ...save.runtime }), updatedAt: now() };
      const add = () =>
        this.#agents.add(agent, { claim: space && { scope: space, agentId: agent.id }, atCommit: () => atCommit?.(agent) });
      return Effect.andThen(prepare?.(agent) ?? Effect.void, this.#commitProfile(save, agent.id, add));
    });
  }

  #saveChanged<Failure>(
    save: ProfileSave,
    agentId: string,
    { atCommit }: CreationOptions<Failure>,
  ): Effect.Effect<SavedProfile, StoredStateFailure> {
    return this.#commitProfile(save, agentId, () => {
      this.#agents.update({ agentId, ...save.runtime });
      const agent = this.#agents.applyProfile(agentId, save.draft);
      atCommit?.(agent);
    });
  }

  #commitProfile(save: ProfileSave, agentId: string, write: () => void): Effect.Effect<SavedProfile, StoredStateFailure> {
    const event = {
      aggregateType: 'agent-profiles',
      aggregateId: agentId,
      eventType: 'agent-profile.saved',
      payload: { agentId },
    };
    const previous = this.#agents.get(agentId);
    const commit = () =>
      this.#database.dispatch(profileCommand(save.operationId), [event], () => {
        write();
        return { agentId };
      });
    return Effect.map(save.layouts.assignWith(agentId, save.draft.sectionId, commit), ({ layout }) => ({
      agent: this.#agents.require(agentId),
      layout,
      previous,
    }));
  }

  #inNewFolder<Value, Failure>(
    work: (blank: StoredAgent) => Effect.Effect<Value, Failure>,
  ): Effect.Effect<Value, StoredStateFailure | Failure> {
    return Effect.suspend(() => {
      const agentId = newAgentId(randomUUID());
      const workspace = join(this.#folders.workspaces, agentId);
      const filled = Effect.andThen(makeFolder(workspace), () => work(newAgent(agentId, workspace)));
      return this.#settling(agentId, filled);
    });
  }

  #settling<Value, Failure>(
    agentId: string,
    work: Effect.Effect<Value, Failure>,
  ): Effect.Effect<Value, StoredStateFailure | Failure> {
    const mark = io(async () => {
      if (!isGeneratedAgentId(agentId)) throw new Error(sourceText('error.agent.unknown', { id: agentId }));
      await writeFile(this.#markOf(agentId), '', { mode: 0o600 });
    });
    return Effect.acquireUseRelease(
      mark,
      () => work,
      () => this.#settle(agentId),
    );
  }

  #markOf(agentId: string): string {
    return join(this.#folders.unsettled, agentId);
  }

  /** Lets the folders follow the list. What cannot be deleted now is tried again at the next start. */
  #settle(agentId: string): Effect.Effect<void> {
    const { avatars, workspaces } = this.#folders;
    return io(async () => {
      if (this.#agents.get(agentId) === null) {
        for (const folder of [avatars, workspaces]) await rm(join(folder, agentId), DELETE);
      }
      await rm(this.#markOf(agentId), DELETE);
    }).pipe(Effect.catch(({ cause }) => Effect.sync(() => logger.warn('Files of a deleted agent are left over.', cause))));
  }
}

const now = (): string => new Date().toISOString();
const profileCommand = (operationId: string): string => `agent-profile:${operationId}`;
const makeFolder = (path: string) => io(() => mkdir(path, { recursive: true, mode: 0o700 }));
/** Another program may still have a file open for a moment. */
const DELETE = { recursive: true, force: true, maxRetries: 5, retryDelay: 100 } as const;
