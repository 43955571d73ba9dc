import type { ServerSummary } from '@tevu/contracts/servers';
import { createSignal, onCleanup, onMount } from 'solid-js';
import { serversPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';

interface ConfirmedSelection {
  readonly id: string;
  readonly revision: number;
}
type ServersUpdate = readonly ServerSummary[] | ((current: readonly ServerSummary[]) => readonly ServerSummary[]);

const servers = createSimpleContext({
  name: 'Servers',
  init: () => {
    const [list, setList] = createSignal<readonly ServerSummary[]>([]);
    const [confirmedSelection, setConfirmedSelection] = createSignal<ConfirmedSelection | null>(null);
    const [serversLoaded, setServersLoaded] = createSignal(false);
    const [serversLoadFailed, setServersLoadFailed] = createSignal(false);

    const activeServer = (): ServerSummary | undefined => list().find(({ active }) => active);

    /** False when the list is older than the selection that the page has confirmed: nothing changes then. */
    const setServers = (update: ServersUpdate): boolean => {
      const next = typeof update === 'function' ? update(list()) : update;
      const active = next.find((server) => server.active);
      const revision = active?.activeRevision;
      const confirmed = confirmedSelection();
      const isStale =
        confirmed !== null &&
        (revision === undefined ||
          revision < confirmed.revision ||
          (revision === confirmed.revision && active?.id !== confirmed.id));
      if (isStale) return false;
      if (active && revision !== undefined) setConfirmedSelection({ id: active.id, revision });
      setList(next);
      return true;
    };

    const applyServerSummaries = (summaries: readonly ServerSummary[]): void => {
      if (!setServers(summaries)) return;
      setServersLoaded(true);
      setServersLoadFailed(false);
    };
    const refreshServers = async (): Promise<void> => {
      try {
        applyServerSummaries(await serversPort().servers.list());
      } catch (failure) {
        setServersLoadFailed(!serversLoaded());
        throw failure;
      }
    };
    onMount(() => {
      onCleanup(serversPort().servers.onEvent(applyServerSummaries));
      refreshServers().catch(() => {});
    });

    return {
      servers: list,
      activeServer,
      activeServerId: (): string | undefined => activeServer()?.id,
      confirmedSelection,
      setServers,
      refreshServers,
      serversLoaded,
      serversLoadFailed,
    };
  },
});
export const ServersProvider = servers.provider;
export const useServers = servers.use;
