import { createSignal, Show } from 'solid-js';
import { useTurns } from '../../conversation/turns-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useComposers } from '../composers-context.tsx';
import { ComposerUsageLimitNotice } from './composer-notices.tsx';
import type { ChatNoticeProps } from './plugged-notices.ts';

/** The plan on which the agent runs is spent. */
export const UsageLimitOfAgent = (props: ChatNoticeProps) => {
  const turns = useTurns();
  const composers = useComposers();
  const { agentOf } = useAgents();
  const agentId = props.target.id;
  const agent = () => agentOf(agentId);

  /** The limit whose notice was closed: a later one shows again. */
  const [closedLimit, setClosedLimit] = createSignal<number | null | undefined>();
  const limit = () => {
    const reached = turns.usageLimits[agentId];
    return reached && reached.resetsAt !== closedLimit() ? reached : undefined;
  };
  return (
    <Show when={agent() && limit()}>
      {(reached) => (
        <ComposerUsageLimitNotice
          provider={agent()?.provider ?? ''}
          resetsAt={reached().resetsAt}
          onDismiss={() => {
            setClosedLimit(reached().resetsAt);
            composers.focusComposer(props.target);
          }}
        />
      )}
    </Show>
  );
};
