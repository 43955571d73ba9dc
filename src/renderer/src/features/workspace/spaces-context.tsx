import { PROJECT_SPACES_CAPABILITY } from '@tevu/contracts/server-capabilities';
import { batch, createEffect, createMemo, createSignal, on, onCleanup } from 'solid-js';
import { serversPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { serverSupportsCapability } from '../servers/server-capabilities.ts';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { createHostSpaces, type SpaceScope } from './spaces/host-spaces.ts';

/** A host that does not answer is asked again, less and less often. */
const RETRY_MS = { first: 1000, longest: 30_000 };

/** What the switcher of the spaces asks or shows. */
export interface SpaceDialog {
  readonly kind: 'create' | 'rename' | 'archive' | 'archived';
  /** The space that it is about, if it is about one. */
  readonly id?: string;
}

/** Which space of the server the window shows. A chat window has the chat of one agent, wherever that is. */
const spaces = createSimpleContext({
  name: 'Spaces',
  init: () => {
    const { chatWindow } = usePlatform();
    const { activeServer } = useServers();
    const serverId = activeServer()!.id;
    const [spaceScope, setSpaceScope] = createSignal<SpaceScope | null>(null);
    const [spaceRevision, setSpaceRevision] = createSignal(0);
    const [spaceDialog, setSpaceDialog] = createSignal<SpaceDialog | null>(null);

    const publish = (scope: SpaceScope | null, isNew: boolean): void =>
      batch(() => {
        setSpaceScope(scope);
        if (isNew) setSpaceRevision((revision) => revision + 1);
      });

    const hasSpaces = createMemo(
      () => chatWindow === null && serverSupportsCapability(activeServer(), PROJECT_SPACES_CAPABILITY),
    );
    const controller = createMemo(() => {
      if (!hasSpaces()) return null;
      const hostSpaces = createHostSpaces({ port: () => serversPort().projectSpaces, serverId, publish });
      onCleanup(() => hostSpaces.dispose());
      return hostSpaces;
    });

    onCleanup(
      serversPort().projectSpaces.onChanged((changedId) => {
        if (changedId === serverId) void controller()?.refresh();
      }),
    );
    createEffect(
      on(controller, (hostSpaces) => {
        if (hostSpaces) void hostSpaces.refresh();
        else publish({ serverId }, true);
      }),
    );
    createEffect(() => {
      const hostSpaces = controller();
      if (!hostSpaces?.offline()) return;
      const isWaiting = createScopeGuard();
      let timer: ReturnType<typeof setTimeout> | undefined;
      const retryIn = (wait: number): void => {
        timer = setTimeout(async () => {
          await hostSpaces.refresh();
          if (isWaiting()) retryIn(Math.min(wait * 2, RETRY_MS.longest));
        }, wait);
      };
      retryIn(RETRY_MS.first);
      onCleanup(() => clearTimeout(timer));
    });

    return {
      /** Null while it is not certain: at the start, and between two spaces. */
      spaceScope,
      /** Grows whenever the window shows another space: what belongs to one must be read anew. */
      spaceRevision,
      /** False for what is known to belong to another space. */
      inSpace: (kind: 'agent' | 'channel', id: string): boolean => {
        const { spaceId, agents = {}, channels = {} } = spaceScope() ?? {};
        const owner = (kind === 'agent' ? agents : channels)[id];
        return owner === undefined || owner === spaceId;
      },
      /** The host does not say what the window could show. It is asked again and again. */
      spacesUnreachable: (): boolean => spaceScope() === null && controller()?.offline() === true,
      reloadSpaces: () => controller()?.refresh(),
      /** For the switcher; null until it has something to show. */
      hostSpaces: () => (controller()?.ready() ? controller() : null),
      /** The name of the shown space; undefined while there is only one. */
      spaceName: (): string | undefined => {
        const { spaces: all, currentId } = controller() ?? {};
        return (all?.().length ?? 0) > 1 ? all?.().find(({ id }) => id === currentId?.())?.name : undefined;
      },
      spaceDialog,
      setSpaceDialog,
    };
  },
});
export const SpacesProvider = spaces.provider;
export const useSpaces = spaces.use;
export type Spaces = ReturnType<typeof useSpaces>;
