import { createEffect, createMemo, createSignal, on, onCleanup } from 'solid-js';
import { createScopeGuard } from '../../../scope-guard.ts';
import { createSimpleContext } from '../../../simple-context.tsx';
import { useSpaces } from '../../workspace/spaces-context.tsx';
import { isWorthKeeping, type KeptAgent, keepAgent, readKeptAgent } from './kept-agent.ts';
import { createProfileSubmissions } from './profile-submissions.ts';

/** While somebody types, the agent is written this often. */
const SAVE_PAUSE_MS = 250;

/** The agent that the person has begun to make in the shown space. It is there for as long as it is neither made nor discarded. */
const keptAgent = createSimpleContext({
  name: 'KeptAgent',
  init: () => {
    const { spaceScope } = useSpaces();
    const isCurrent = createScopeGuard();
    const place = createMemo(() => {
      const scope = spaceScope();
      return scope && [scope.serverId, scope.spaceId].filter(Boolean).join(':');
    });
    const [held, hold] = createSignal<{ readonly place: string; readonly agent: KeptAgent | null } | null>(null);
    const unsaved = new Map<string, KeptAgent | null>();
    createEffect(
      on(place, async (name) => {
        if (name === null) return;
        const agent = unsaved.get(name) ?? (await readKeptAgent(name).catch(() => null));
        if (isCurrent() && place() === name && held()?.place !== name) hold({ place: name, agent });
      }),
    );

    const saveNow = async (): Promise<void> => {
      const changes = [...unsaved];
      unsaved.clear();
      // What the disk refuses still lives as long as the window.
      await Promise.all(changes.map(([name, agent]) => keepAgent(name, agent))).catch(reportError);
    };
    let timer: ReturnType<typeof setTimeout> | undefined;
    const leave = (): void => {
      clearTimeout(timer);
      void saveNow();
    };
    addEventListener('pagehide', leave);
    onCleanup(() => {
      removeEventListener('pagehide', leave);
      leave();
    });

    let submissionOf = createProfileSubmissions();
    return {
      /** The window still shows the server. */
      isCurrent,
      /** Of the agent that is being made now. */
      submissionOf: (...agent: Parameters<typeof submissionOf>) => submissionOf(...agent),
      /** Undefined until it has been looked for. */
      keptAgent: (): KeptAgent | null | undefined => {
        const known = held();
        return known && known.place === place() ? known.agent : undefined;
      },
      /** Keeps what becomes of the agent in the space that shows now, also when the window has gone on to another one. */
      keeper: () => {
        const name = place();
        return (agent: KeptAgent | null): void => {
          if (agent === null) submissionOf = createProfileSubmissions();
          if (name === null) return;
          const next = agent && isWorthKeeping(agent) ? agent : null;
          if (held()?.place === name) hold({ place: name, agent: next });
          unsaved.set(name, next);
          clearTimeout(timer);
          timer = setTimeout(() => void saveNow(), SAVE_PAUSE_MS);
        };
      },
    };
  },
});
export const KeptAgentProvider = keptAgent.provider;
export const useKeptAgent = keptAgent.use;
