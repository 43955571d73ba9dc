import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { newAgentId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { errorCode } from '../../core/error-code.ts';
import { createTevuLogger } from '../../core/logger.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import { type AgentFolders, isGeneratedAgentId } from './agent-folders.ts';
import type { AdditionOptions, AgentStore } from './agent-store.ts';
import { moveOlderFolders, olderIdOf } from './older-builds.ts';
import { type AgentChanges, newAgent, type StoredAgent, withChanges } from './stored-agent.ts';

const logger = createTevuLogger('agents');
const { io, sync } = causeHelpers(StoredStateFailure);

/** Whatever is left out gets its default, the model too: choose it first. */
export type NewAgent = AgentChanges & Pick<StoredAgent, 'name' | 'avatarSeed' | 'avatarHue'>;

export interface CreationOptions<Failure = never> extends AdditionOptions {
  /** Runs with the workspace folder there and nothing stored yet. What fails here leaves nothing behind. */
  readonly prepare?: (agent: StoredAgent) => Effect.Effect<unknown, Failure>;
}

/**
 * Agents come and go together with their folders. One write of the list decides whether an agent exists, and the folders follow
 * it. A mark, made before the first folder and before the write, tells the next start whose folders are still to follow.
 */
export class AgentWorkspaces {
  readonly #agents: AgentStore;
  readonly #folders: AgentFolders;
  /** Marks of an earlier run; those of this one are made and taken away below. */
  readonly #leftOver: readonly string[];

  constructor({ agents, folders }: { readonly agents: AgentStore; readonly folders: AgentFolders }) {
    this.#agents = agents;
    this.#folders = folders;
    mkdirSync(folders.unsettled, PRIVATE);
    this.#leftOver = readdirSync(folders.unsettled).filter(isGeneratedAgentId);
  }

  /** Once at the start. What goes wrong with a folder costs no agent. */
  recover(): Effect.Effect<void> {
    const { workspaces, shared, downloads } = this.#folders;
    const settle = Effect.forEach(this.#leftOver, (agentId) => this.#settle(agentId), { discard: true });
    const repair = io(async () => {
      for (const folder of [workspaces, shared, downloads]) await mkdir(folder, PRIVATE);
      const moved = await moveOlderFolders(this.#agents.list(), this.#folders);
      if (moved.size > 0) this.#agents.setWorkspacePaths(moved);
      // A program does not start in a folder that somebody deleted.
      await Promise.allSettled(this.#agents.list().map(({ workspacePath }) => mkdir(workspacePath, PRIVATE)));
    });
    return settle.pipe(
      Effect.andThen(repair),
      Effect.catch(({ cause }) => Effect.sync(() => logger.error('The folders of the agents could not be looked after.', cause))),
      Effect.withSpan('AgentWorkspaces.recover'),
    );
  }

  create<Failure = never>(
    input: NewAgent,
    { prepare, ...write }: CreationOptions<Failure> = {},
  ): Effect.Effect<StoredAgent, StoredStateFailure | Failure> {
    return this.inNewFolder((blank) => {
      const agent = withChanges(blank, input);
      return Effect.andThen(
        prepare?.(agent) ?? Effect.void,
        sync(() => this.#agents.add(agent, write)),
      );
    }).pipe(Effect.withSpan('AgentWorkspaces.create'));
  }

  /** Makes the folder of a new agent. It stays when `work` has added the agent to the list. */
  inNewFolder<Value, Failure>(
    work: (blank: StoredAgent) => Effect.Effect<Value, Failure>,
  ): Effect.Effect<Value, StoredStateFailure | Failure> {
    return Effect.suspend(() => {
      const blank = newAgent(newAgentId(randomUUID()), this.#folders.workspaceOf);
      const makeFolder = io(() => mkdir(blank.workspacePath, PRIVATE));
      return this.#settling(
        blank.id,
        Effect.andThen(makeFolder, () => work(blank)),
      );
    });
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
    const { avatars, olderWorkspaces, workspaces } = this.#folders;
    const isGone = (id: string) => this.#agents.get(id) === null;
    return io(async () => {
      const ids = isGone(agentId) ? [agentId, olderIdOf(agentId)].filter(isGone) : [];
      const folders = ids.flatMap((id) => [avatars, workspaces, olderWorkspaces].map((folder) => join(folder, id)));
      for (const folder of folders) await rm(folder, DELETE);
      await rm(this.#markOf(agentId), DELETE);
    }).pipe(
      Effect.catch(({ cause }) => Effect.sync(() => logger.warn('Files of a deleted agent are left over.', errorCode(cause)))),
    );
  }
}

const PRIVATE = { recursive: true, mode: 0o700 } as const;
/** Another program may still have a file open for a moment. */
const DELETE = { recursive: true, force: true, maxRetries: 5, retryDelay: 100 } as const;
