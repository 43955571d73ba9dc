import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type {
  ArchiveImpact,
  ProjectSpaceFailure,
  ProjectSpaceResult,
  ProjectSpacesSnapshot,
  Space,
} from '@tevu/contracts/project-spaces';
import { type Accessor, batch, createMemo, createSignal } from 'solid-js';
import { readChoices, writeChoice } from '../remembered-choices.ts';
import type { SpaceItem } from './space-dots.ts';

export class SpaceError extends Error {
  readonly failure: ProjectSpaceFailure;
  /** What somebody else has called the space meanwhile. */
  readonly latestName: string | undefined;

  constructor(failure: ProjectSpaceFailure, latestName?: string) {
    super(`The spaces answered: ${failure}.`);
    this.failure = failure;
    this.latestName = latestName;
  }
}

/** The space that the window shows, and who owns what on the server. A server without spaces has its id alone. */
export interface SpaceScope {
  readonly serverId: string;
  readonly spaceId?: string;
  /** No other space is open. */
  readonly soleSpace?: boolean;
  /** The space of each agent. */
  readonly agents?: Readonly<Record<string, string>>;
  readonly channels?: Readonly<Record<string, string>>;
}

export interface HostSpacesOptions {
  readonly port: () => BridgeObject['projectSpaces'];
  readonly serverId: string;
  /**
   * Told which space the window shows. Null: none is certain, so nothing of the former one may stay on the screen. `isNew` is false
   * when the space is the one before, and only who owns what was read again.
   */
  readonly publish: (scope: SpaceScope | null, isNew: boolean) => void;
}

export interface HostSpaces {
  /** False until the host has answered once. */
  readonly ready: Accessor<boolean>;
  /** The open spaces in the order of this person. */
  readonly spaces: Accessor<readonly SpaceItem[]>;
  /** Null: every space is in the archive, or none could be shown. */
  readonly currentId: Accessor<string | null>;
  readonly pendingId: Accessor<string | null>;
  readonly offline: Accessor<boolean>;
  readonly canManage: Accessor<boolean>;
  readonly archived: Accessor<readonly Space[]>;
  readonly limit: Accessor<number>;

  // Each fails with a `SpaceError`.
  readonly select: (id: string) => Promise<void>;
  /** The window goes to the new space. */
  readonly create: (name: string) => Promise<void>;
  /** `force`: the person has seen that the name changed meanwhile. */
  readonly rename: (id: string, name: string, options?: { readonly force?: boolean }) => Promise<void>;
  readonly move: (id: string, offset: number) => Promise<void>;
  readonly archive: (id: string, options: { readonly stopTasks: boolean }) => Promise<void>;
  readonly restore: (id: string) => Promise<void>;
  readonly archiveImpact: (id: string) => Promise<ArchiveImpact>;

  /** Never fails. */
  readonly refresh: () => Promise<void>;
  readonly dispose: () => void;
}

const STORAGE_KEY = 'tevu:shown-spaces';

const unwrap = <Value>(result: ProjectSpaceResult<Value>): Value => {
  if (!result.ok) throw new SpaceError(result.failure, result.latestName);
  return result.value;
};
const isOffline = (failure: unknown): boolean => !(failure instanceof SpaceError) || failure.failure === 'offline';

/** Decides which space of a server the window shows, and carries out what the person does with spaces. */
export const createHostSpaces = ({ port, serverId, publish }: HostSpacesOptions): HostSpaces => {
  const [snapshot, setSnapshot] = createSignal<ProjectSpacesSnapshot | null>(null);
  const [currentId, setCurrentId] = createSignal<string | null>(null);
  const [pendingId, setPendingId] = createSignal<string | null>(null);
  const [offline, setOffline] = createSignal(false);
  /** The space that the host has confirmed last; `isConfirmed` while that holds. */
  let lastId: string | null = null;
  let isConfirmed = false;
  /** Where the window goes with the next answer. It outlives a refresh that is overtaken by another one. */
  let wish: string | null = null;
  let disposed = false;
  let generation = 0;

  /** Each refresh and each switch overtakes the one before it, which then changes nothing more. */
  const begin = (): (() => boolean) => {
    generation += 1;
    const mine = generation;
    return () => !disposed && mine === generation;
  };
  const block = (): void => {
    isConfirmed = false;
    publish(null, true);
  };

  const confirm = async (next: ProjectSpacesSnapshot, id: string | null, isCurrent: () => boolean): Promise<void> => {
    const owners = id === null ? null : unwrap(await port().ownership(serverId));
    if (!isCurrent()) return;
    const isNew = !isConfirmed || id !== lastId || offline();
    if (isNew) {
      if (isConfirmed) block();
      unwrap(await port().show({ spaceId: id }, serverId));
      if (!isCurrent()) return;
    }
    batch(() => {
      isConfirmed = true;
      lastId = id;
      wish = null;
      setCurrentId(id);
      setSnapshot(next);
      setOffline(false);
      if (id !== null) writeChoice(STORAGE_KEY, serverId, id);
      const space = id !== null && owners ? { spaceId: id, soleSpace: next.spaces.length === 1, ...owners } : {};
      publish({ serverId, ...space }, isNew);
    });
  };

  /** After a failure: back to the space before, when it is still there. */
  const recover = async (isCurrent: () => boolean): Promise<void> => {
    if (!isCurrent() || isConfirmed) return;
    try {
      if (lastId !== null) {
        const next = unwrap(await port().snapshot(serverId));
        if (!isCurrent()) return;
        if (next.spaces.some(({ id }) => id === lastId)) {
          await confirm(next, lastId, isCurrent);
          return;
        }
        setSnapshot(next);
      }
    } catch {
      // The first failure is the one that is told.
    }
    if (isCurrent()) setCurrentId(null);
  };
  /** Whether the failure left the window without any space, or without its host. */
  const settle = async (failure: unknown, isCurrent: () => boolean): Promise<'overtaken' | 'recovered' | 'lost'> => {
    const wasConfirmed = isConfirmed;
    await recover(isCurrent);
    if (!isCurrent()) return 'overtaken';
    if (isConfirmed && !wasConfirmed) return 'recovered';
    if (isOffline(failure)) setOffline(true);
    return 'lost';
  };

  const readAgain = async (): Promise<void> => {
    if (disposed || pendingId() !== null) return;
    const isCurrent = begin();
    try {
      const next = unwrap(await port().snapshot(serverId));
      if (!isCurrent()) return;
      const isOpen = (id: string | null | undefined) => next.spaces.some((space) => space.id === id);
      const wanted = [wish, lastId, readChoices(STORAGE_KEY)[serverId]].find((id) => id);
      if (isConfirmed && lastId !== null && !isOpen(lastId)) block();
      await confirm(next, (isOpen(wanted) ? wanted : next.spaces[0]?.id) ?? null, isCurrent);
    } catch (failure) {
      await settle(failure, isCurrent);
    }
  };
  let latestRead = Promise.resolve();
  /** Whoever waits for it sees the newest state, also when another refresh has overtaken this one. */
  const refresh = async (): Promise<void> => {
    latestRead = readAgain();
    let read: Promise<void>;
    do {
      read = latestRead;
      await read;
    } while (read !== latestRead);
  };
  const refreshTo = (id: string | null): Promise<void> => {
    wish = id;
    return refresh();
  };

  const select = async (id: string): Promise<void> => {
    if (disposed || (isConfirmed && id === currentId() && pendingId() === null)) return;
    const known = snapshot();
    if (!known?.spaces.some((space) => space.id === id)) throw new SpaceError('failed');
    const isCurrent = begin();
    setPendingId(id);
    try {
      await confirm(known, id, isCurrent);
    } catch (failure) {
      const outcome = await settle(failure, isCurrent);
      if (outcome === 'overtaken') return;
      if (failure instanceof SpaceError) throw failure;
      throw new SpaceError(outcome === 'recovered' ? 'failed' : 'offline');
    } finally {
      if (isCurrent()) setPendingId(null);
    }
    // News that came during the switch were not read.
    void refresh();
  };

  const call = async <Value>(operation: () => Promise<ProjectSpaceResult<Value>>): Promise<Value> => {
    if (offline()) throw new SpaceError('offline');
    try {
      return unwrap(await operation());
    } catch (failure) {
      if (isOffline(failure)) setOffline(true);
      throw failure instanceof SpaceError ? failure : new SpaceError('offline');
    }
  };
  /** A change that was made from an old view: the person sees the new one, and then that it was refused. */
  const change = async <Value>(operation: () => Promise<ProjectSpaceResult<Value>>): Promise<Value> => {
    try {
      return await call(operation);
    } catch (failure) {
      if (failure instanceof SpaceError && failure.failure === 'conflict') await refresh();
      throw failure;
    }
  };
  const openSpace = (id: string): Space => {
    const space = snapshot()?.spaces.find((open) => open.id === id);
    if (!space) throw new SpaceError('failed');
    return space;
  };

  /** An attempt whose answer was lost is repeated under its own id, so that it makes one space at most. */
  let creation: { readonly name: string; readonly operationId: string } | null = null;

  return {
    ready: () => snapshot() !== null,
    spaces: createMemo(() => {
      const { spaces = [], badges = [] } = snapshot() ?? {};
      return spaces.map(({ id, name, revision }) => {
        const badge = id === currentId() ? undefined : badges.find(({ spaceId }) => spaceId === id);
        return { id, name, revision, unread: badge?.unread ?? 0, needsYou: (badge?.needsYou ?? 0) > 0 };
      });
    }),
    currentId,
    pendingId,
    offline,
    canManage: () => snapshot()?.canManage ?? false,
    archived: () => snapshot()?.archived ?? [],
    limit: () => snapshot()?.limit ?? 0,

    select,
    create: async (name) => {
      if (creation?.name !== name) creation = { name, operationId: crypto.randomUUID() };
      const { operationId } = creation;
      const { id } = await change(() => port().create({ name, operationId }, serverId));
      creation = null;
      await refreshTo(id);
    },
    rename: async (id, name, { force = false } = {}) => {
      if (force) await refresh();
      const { revision } = openSpace(id);
      await change(() => port().rename({ spaceId: id, name, expectedRevision: revision }, serverId));
      await refresh();
    },
    move: async (id, offset) => {
      const known = snapshot();
      if (!known) throw new SpaceError('failed');
      const ids = known.spaces.map((space) => space.id);
      const from = ids.indexOf(id);
      const to = Math.min(Math.max(from + offset, 0), ids.length - 1);
      if (from === -1 || to === from) return;
      ids.splice(to, 0, ...ids.splice(from, 1));
      await change(() => port().order({ spaceIds: ids, expectedRevision: known.orderRevision }, serverId));
      await refresh();
    },
    archive: async (id, { stopTasks }) => {
      const { revision } = openSpace(id);
      const ids = snapshot()!.spaces.map((space) => space.id);
      const place = ids.indexOf(id);
      await change(() => port().archive({ spaceId: id, expectedRevision: revision, stopTasks }, serverId));
      await refreshTo(currentId() === id ? (ids[place + 1] ?? ids[place - 1] ?? null) : currentId());
    },
    restore: async (id) => {
      const space = snapshot()?.archived.find((archived) => archived.id === id);
      if (!space) throw new SpaceError('failed');
      await change(() => port().restore({ spaceId: id, expectedRevision: space.revision }, serverId));
      await refresh();
      if (currentId() === null) await select(id);
    },
    archiveImpact: (id) => call(() => port().archiveImpact({ spaceId: id }, serverId)),

    refresh,
    dispose: () => {
      disposed = true;
    },
  };
};
