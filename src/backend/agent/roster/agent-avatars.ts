import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import { type AvatarImage, type AvatarMimeType, isValidAvatarImage } from '../../account/avatar-image.ts';
import { writeFileAtomically } from '../../core/atomic-files.ts';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { AgentStore } from './agent-store.ts';
import { type AvatarReference, avatarAddress, parseAvatarAddress } from './avatar-reference.ts';
import type { StoredAgent } from './stored-agent.ts';

const { io, rewrap, sync } = causeHelpers(StoredStateFailure);
const ENDINGS: Readonly<Record<AvatarMimeType, string>> = { 'image/png': 'png', 'image/jpeg': 'jpg', 'image/webp': 'webp' };

/** The pictures that people upload for their agents. */
export class AgentAvatars {
  readonly #agents: AgentStore;
  readonly #folder: string;
  readonly #permit = Semaphore.makeUnsafe(1);

  /** `folder` holds one folder for each agent. */
  constructor({ agents, folder }: { readonly agents: AgentStore; readonly folder: string }) {
    this.#agents = agents;
    this.#folder = folder;
  }

  /** Null gives the agent its drawn face back. */
  set(agentId: string, image: AvatarImage | null): Effect.Effect<StoredAgent, StoredStateFailure> {
    const check = sync(() => {
      this.#agents.require(agentId);
      if (image && !isValidAvatarImage(image.mimeType, image.bytes)) throw new Error(sourceText('error.team.logoInvalid'));
    });
    const reference = image && { version: randomUUID(), mimeType: image.mimeType };
    const write = Effect.suspend(() =>
      image && reference
        ? rewrap(writeFileAtomically(this.#pathOf(agentId, reference), image.bytes, { createDirectory: true }))
        : Effect.void,
    );
    const store = sync(() => this.#agents.setAvatarUrl(agentId, reference && avatarAddress(agentId, reference)));
    const change = Effect.andThen(check, () =>
      Effect.ensuring(
        Effect.andThen(write, () => store),
        this.#deleteOthers(agentId),
      ),
    );
    return this.#permit.withPermit(Effect.uninterruptible(change)).pipe(Effect.withSpan('AgentAvatars.set'));
  }

  /** For a copy of the agent, which does not exist yet: the address of its picture, or null when it has none. */
  copy(agentId: string, copyId: string): Effect.Effect<string | null, StoredStateFailure> {
    return io(async () => {
      const picture = this.resolve(agentId);
      if (picture === null || !existsSync(picture.path)) return null;
      const reference = { version: randomUUID(), mimeType: picture.mimeType };
      await mkdir(join(this.#folder, copyId), { recursive: true, mode: 0o700 });
      await copyFile(picture.path, this.#pathOf(copyId, reference));
      return avatarAddress(copyId, reference);
    });
  }

  resolve(agentId: string): (AvatarReference & { readonly path: string }) | null {
    const reference = parseAvatarAddress(agentId, this.#agents.get(agentId)?.avatarUrl);
    return reference && { ...reference, path: this.#pathOf(agentId, reference) };
  }

  /** The picture that lies at the address. */
  at(address: string): { readonly path: string; readonly mimeType: AvatarMimeType } | null {
    const agent = this.#agents.list().find(({ avatarUrl }) => avatarUrl === address);
    return agent ? this.resolve(agent.id) : null;
  }

  #pathOf(agentId: string, { version, mimeType }: AvatarReference): string {
    return join(this.#folder, agentId, `${version}.${ENDINGS[mimeType]}`);
  }

  /** Whatever came of the change, one picture stays at most. */
  #deleteOthers(agentId: string): Effect.Effect<void> {
    const remove = io(async () => {
      const current = this.resolve(agentId)?.path;
      const folder = join(this.#folder, agentId);
      const paths = (await readdir(folder)).map((name) => join(folder, name));
      await Promise.all(paths.filter((path) => path !== current).map((path) => rm(path, { force: true })));
    });
    return Effect.ignore(remove);
  }
}
