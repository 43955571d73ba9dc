import { isDeepStrictEqual } from 'node:util';
import type { SidebarLayoutAction, SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { Effect, Semaphore } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import { applySidebarLayoutAction, assignChat, chatOrder, moveChat, sectionOf, withoutChats } from './layout-actions.ts';
import { readLayoutFile, writeLayoutFile } from './layout-file.ts';

const { rewrap, sync } = causeHelpers(StoredStateFailure);

interface Stored<Result> {
  readonly result: Result;
  readonly layout: SidebarLayoutSnapshot;
}

/**
 * The sidebar layout of one space, in a file of its own. One change runs at a time; what `snapshot` holds is on the disk, and
 * a layout never changes in place.
 */
export class SidebarLayoutStore {
  readonly #path: string;
  readonly #permit = Semaphore.makeUnsafe(1);
  readonly #listeners = new Set<(layout: SidebarLayoutSnapshot) => void>();
  #layout: SidebarLayoutSnapshot;

  /** Chats that are gone by now lose their places. */
  constructor(path: string, chatIds: readonly string[]) {
    this.#path = path;
    const existing = new Set(chatIds);
    this.#layout = withoutChats(readLayoutFile(path), (id) => !existing.has(id));
  }

  get snapshot(): SidebarLayoutSnapshot {
    return this.#layout;
  }

  /** Hears every layout after it was stored. */
  subscribe(listener: (layout: SidebarLayoutSnapshot) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** `chatIds` are the chats that the action may touch, in the order in which the sidebar lists what nobody has ordered. */
  mutate(action: SidebarLayoutAction, chatIds: readonly string[]) {
    return this.#change((layout) => applySidebarLayoutAction(layout, action, chatIds));
  }

  removeAgent(chatId: string) {
    return this.#change((layout) => withoutChats(layout, (id) => id === chatId));
  }

  /** A copy that `commit` makes comes right after its source, in the section of the source. */
  placeDuplicateAfter<Result>(
    sourceId: string,
    duplicateId: string,
    chatIds: () => readonly string[],
    commit: () => Result,
  ): Effect.Effect<Stored<Result>, StoredStateFailure> {
    return this.#changeWith((layout) => {
      const chats = chatIds();
      if (!chats.includes(sourceId) || !chats.includes(duplicateId)) throw new Error('Unknown agent.');
      const sectionId = sectionOf(layout, sourceId);
      const order = chatOrder(layout, chats).filter((id) => id !== duplicateId);
      const after = order.slice(order.indexOf(sourceId) + 1);
      const beforeChatId = after.find((id) => sectionOf(layout, id) === sectionId) ?? null;
      return moveChat(layout, duplicateId, { sectionId, beforeChatId }, chats);
    }, commit);
  }

  /** Files a chat and stores something else with it. */
  assignWith<Result>(
    chatId: string,
    sectionId: string | null,
    commit: () => Result,
  ): Effect.Effect<Stored<Result>, StoredStateFailure> {
    return this.#changeWith((layout) => assignChat(layout, chatId, sectionId), commit);
  }

  /**
   * Both or neither. The file is written first, since a place of a chat that does not exist harms nobody. `commit` is synchronous:
   * it could otherwise wait for another change of this very layout.
   */
  #changeWith<Result>(
    change: (layout: SidebarLayoutSnapshot) => SidebarLayoutSnapshot,
    commit: () => Result,
  ): Effect.Effect<Stored<Result>, StoredStateFailure> {
    return this.#alone(
      Effect.gen({ self: this }, function* () {
        const before = this.#layout;
        const next = yield* sync(() => this.#following(change(before)));
        if (next !== before) yield* this.#write(next);
        const undo = next === before ? Effect.void : Effect.ignore(this.#write(before));
        const result = yield* Effect.tapError(sync(commit), () => undo);
        if (next !== before) this.#publish(next);
        return { result, layout: next };
      }),
    );
  }

  #change(
    change: (layout: SidebarLayoutSnapshot) => SidebarLayoutSnapshot,
  ): Effect.Effect<SidebarLayoutSnapshot, StoredStateFailure> {
    return this.#alone(
      Effect.gen({ self: this }, function* () {
        const next = yield* sync(() => this.#following(change(this.#layout)));
        if (next !== this.#layout) {
          yield* this.#write(next);
          this.#publish(next);
        }
        return next;
      }),
    );
  }

  /** The current layout when nothing changed. */
  #following(layout: SidebarLayoutSnapshot): SidebarLayoutSnapshot {
    return isDeepStrictEqual(layout, this.#layout) ? this.#layout : { ...layout, revision: this.#layout.revision + 1 };
  }

  #alone<Value, Failure>(work: Effect.Effect<Value, Failure>): Effect.Effect<Value, Failure> {
    return this.#permit.withPermit(Effect.uninterruptible(work));
  }

  #write(layout: SidebarLayoutSnapshot): Effect.Effect<void, StoredStateFailure> {
    return rewrap(writeLayoutFile(this.#path, layout));
  }

  #publish(layout: SidebarLayoutSnapshot): void {
    this.#layout = layout;
    for (const listener of this.#listeners) listener(layout);
  }
}
