/*
 * Joins the usage limit of the target's agent to its notice, and offers another model where that
 * can help. The limit, the queue and the agent are read reactively, so the notice comes and goes
 * with them. Closing it is remembered only in this component.
 */
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { useTurns } from '../../conversation/turns-context.tsx';
import { useUiErrors } from '../../conversation/ui-errors-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useComposers } from '../composers-context.tsx';
import { ComposerUsageLimitNotice } from './composer-notices.tsx';
import { OtherModelOffer } from './other-model-offer.tsx';
import type { ChatNoticeProps } from './plugged-notices.ts';

/** The plan on which the agent runs is spent. */
export const UsageLimitOfAgent = (props: ChatNoticeProps) => {
  const turns = useTurns();
  const composers = useComposers();
  const { agentOf } = useAgents();
  const { t } = useText();
  const { appendUiError } = useUiErrors();
  // Taken once, as the component is set up; the functions below keep to this agent.
  const { id: agentId, serverId } = props.target;
  const isLocal = serverId === LOCAL_SERVER_ID;
  const agent = () => agentOf(agentId);

  /** The limit whose notice was closed: a later one shows again. */
  const [closedLimit, setClosedLimit] = createSignal<number | null | undefined>();
  // If the limit closed resets at 1000, it stays hidden, while one that resets at 2000 shows.
  // Nothing closed is undefined, so a limit whose reset is null still shows at first.
  const limit = () => {
    const reached = turns.usageLimits[agentId];
    return reached && reached.resetsAt !== closedLimit() ? reached : undefined;
  };
  // An agent without a queue counts as having nothing waiting.
  const hasWaiting = () => turns.queues[agentId]?.deliveries.some(({ status }) => status === 'queued') ?? false;
  const tellFailure = (failure: unknown): void => appendUiError(props.target, failure, t('agentSettings.saveFailed'));
  return (
    <Show when={agent() && limit()}>
      {(reached) => (
        <ComposerUsageLimitNotice
          provider={agent()?.provider ?? ''}
          resetsAt={reached().resetsAt}
          action={
            <Show when={isLocal && hasWaiting() && agent()}>
              {(held) => <OtherModelOffer agent={held()} onFailure={tellFailure} />}
            </Show>
          }
          onDismiss={() => {
            // Hides the notice and its close button, so the focus is then sent to the composer.
            setClosedLimit(reached().resetsAt);
            composers.focusComposer(props.target);
          }}
        />
      )}
    </Show>
  );
};
