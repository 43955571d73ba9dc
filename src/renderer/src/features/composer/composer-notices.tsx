import { Button } from '@tevu/ui/button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { useConversation } from '../conversation/conversation-context.tsx';
import { useTurns } from '../conversation/turns-context.tsx';
import { useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useComposers } from './composers-context.tsx';
import type { ChatTarget } from './draft.ts';
import {
  ComposerErrorBanner,
  ComposerUpdateNotice,
  ComposerUsageLimitNotice,
  QueueEditNotice,
} from './notices/composer-notices.tsx';

/** What a person should know before writing to an agent, the newest failure last. */
export const ComposerNotices = (props: { target: ChatTarget }) => {
  const { t } = useText();
  const turns = useTurns();
  const composers = useComposers();
  const { chat } = useConversation();
  const { agentOf, agentStatus } = useAgents();
  const { errorsOf, dismissUiError, appendUiError } = useUiErrors();
  const agentId = (): string => props.target.agentId;
  const agent = () => agentOf(agentId());

  const isOutdated = (): boolean =>
    agentStatus()?.providers?.some(({ id, state }) => id === agent()?.provider && state === 'outdated') === true;

  /** The limit whose notice was closed: a later one shows again. */
  const [closedLimit, setClosedLimit] = createSignal<number | null | undefined>();
  const limit = () => {
    const reached = turns.usageLimits[agentId()];
    return reached && reached.resetsAt !== closedLimit() ? reached : undefined;
  };

  const error = () => errorsOf(agentId(), props.target.serverId).at(-1);
  const dismissErrors = (): void => {
    for (const { id } of errorsOf(agentId(), props.target.serverId)) dismissUiError(agentId(), props.target.serverId, id);
  };
  const [isRetrying, setRetrying] = createSignal(false);
  /** The person's last message, when the agent failed at it. */
  const failed = () => {
    const { messages, threadId } = chat(agentId());
    const last = messages.findLast(({ author }) => author === 'you');
    if (last?.status !== 'failed' || last.turnId === undefined || threadId === null) return undefined;
    return { agentId: agentId(), threadId, deliveryId: last.id, failedAttemptId: last.turnId };
  };
  const retry = async (request: NonNullable<ReturnType<typeof failed>>): Promise<void> => {
    setRetrying(true);
    try {
      await conversationPort().agent.retryFailedMessage(request, props.target.serverId);
      dismissErrors();
    } catch (failure) {
      appendUiError(agentId(), failure, t('error.backend.failedMessageRetryUnavailable'), props.target.serverId);
    }
    setRetrying(false);
  };

  return (
    <div class="composer-notices" role="status">
      <Show when={isOutdated() && agent()}>{(known) => <ComposerUpdateNotice provider={known().provider} />}</Show>
      <Show when={composers.queueEditOf(props.target)}>
        {(edit) => (
          <QueueEditNotice
            isLost={edit().isLost}
            isBusy={edit().isSaving}
            onCancel={() => void composers.cancelQueuedMessageEdit(props.target)}
          />
        )}
      </Show>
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
      <Show when={error()}>
        {(shown) => (
          <ComposerErrorBanner
            message={shown().message}
            reference={shown().reference}
            action={
              <Show when={failed()}>
                {(request) => (
                  <Button variant="outline" size="sm" loading={isRetrying()} onClick={() => void retry(request())}>
                    {t('common.retry')}
                  </Button>
                )}
              </Show>
            }
            onDismiss={() => dismissUiError(agentId(), props.target.serverId, shown().id)}
          />
        )}
      </Show>
    </div>
  );
};
