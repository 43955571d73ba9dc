import { isProviderId } from '@tevu/contracts/agents';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { messageWithoutReference } from '@tevu/contracts/user-errors';
import { Button } from '@tevu/ui/button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, Match, onMount, Show, Switch } from 'solid-js';
import { PluggedParts } from '../../plugged-parts.tsx';
import { conversationPort, providersPort } from '../../ports.ts';
import { useConversation } from '../conversation/conversation-context.tsx';
import { type UiError, useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useComposers } from './composers-context.tsx';
import { ComposerErrorBanner, ComposerUpdateNotice, ProviderNotice, QueueEditNotice } from './notices/composer-notices.tsx';
import { type LinkWayOut, type ModelLinkFailure, ModelLinkNotice } from './notices/model-link-notice.tsx';
import { type ChatNoticeProps, pluggedNotices } from './notices/plugged-notices.ts';
import { moveWithNotices } from './notices/stack-motion.ts';
import { wayOutOf } from './notices/way-out.ts';

/** What a person should know before writing to an agent, the newest failure last. */
export const ChatNotices = (props: ChatNoticeProps) => {
  const { t, errorDetails } = useText();
  const composers = useComposers();
  const { chat } = useConversation();
  const { agentOf, agentStatus } = useAgents();
  const { errorsOf, dismissUiError, clearUiErrors, appendUiError } = useUiErrors();
  const { id: agentId, serverId } = props.target;
  const isLocal = serverId === LOCAL_SERVER_ID;
  const agent = () => agentOf(agentId);
  const program = () => agentStatus()?.providers?.find(({ id }) => id === agent()?.provider);

  const modelLink = (): ModelLinkFailure | null => {
    const link = program()?.modelLink;
    return link && 'reason' in link ? link : null;
  };

  const missing = (): string | null => {
    const { state = 'available', message = null, modelLink: link } = program() ?? {};
    return link || ['available', 'checking', 'outdated'].includes(state) ? null : message;
  };
  const act = (action: LinkWayOut): unknown => {
    const provider = agent()?.provider;
    return action === 'retry' && isProviderId(provider) ? providersPort().restartProvider(provider) : props.onChooseModel();
  };

  const [isRetrying, setRetrying] = createSignal(false);
  /** The person's last message, when the agent failed at it. */
  const failedMessage = () => {
    const last = chat(agentId).messages.findLast(({ author }) => author === 'you');
    return last?.status === 'failed' && last.turnId !== undefined ? last : undefined;
  };
  /** Other computers cannot repeat a delivery. */
  const failed = () => {
    const { threadId } = chat(agentId);
    const last = failedMessage();
    if (!isLocal || !last || threadId === null) return undefined;
    return { agentId, threadId, deliveryId: last.id, failedAttemptId: last.turnId! };
  };
  const [closedFailure, setClosedFailure] = createSignal<string>();
  /** What was told while the window was open; after a restart the message itself still says why it failed. */
  const error = createMemo((): UiError | undefined => {
    const told = errorsOf(props.target).at(-1);
    const last = failedMessage();
    if (told || !last?.failure || last.turnId === closedFailure()) return told;
    const { message, reference = null } = errorDetails(last.failure, messageWithoutReference(last.failure));
    return { id: 0, message, original: last.failure, run: null, reference };
  });
  const dismiss = ({ id }: UiError): void => {
    setClosedFailure(failedMessage()?.turnId);
    dismissUiError(props.target, id);
  };
  const retry = async (): Promise<void> => {
    const request = failed();
    const shown = error()?.id;
    if (!request || isRetrying()) return;
    setRetrying(true);
    try {
      await conversationPort().agent.retryFailedMessage(request, serverId);
      if (error()?.id === shown) clearUiErrors(props.target);
    } catch (failure) {
      appendUiError(props.target, failure, t('error.backend.failedMessageRetryUnavailable'));
    }
    setRetrying(false);
  };

  return (
    <div ref={(stack) => onMount(() => moveWithNotices(stack))} class="composer-notices">
      <Show when={modelLink()}>{(link) => <ModelLinkNotice link={link()} isRemote={!isLocal} onAct={act} />}</Show>
      <Show when={missing()}>{(message) => <ProviderNotice message={message()} onConnect={() => props.onChooseModel()} />}</Show>
      <Show when={program()?.state === 'outdated' && program()?.id}>{(id) => <ComposerUpdateNotice provider={id()} />}</Show>
      <Show when={composers.queueEditOf(props.target)}>
        {(edit) => (
          <QueueEditNotice
            isLost={edit().isLost}
            isBusy={edit().isSaving}
            onCancel={() => void composers.cancelQueuedMessageEdit(props.target)}
          />
        )}
      </Show>
      <PluggedParts plugs={pluggedNotices} given={props} />
      <Show when={error()}>
        {(shown) => {
          const wayOut = () => wayOutOf(shown().original, failed() !== undefined);
          return (
            <ComposerErrorBanner
              isWarning={wayOut() === 'other-model'}
              message={shown().message}
              run={shown().run}
              reference={shown().reference}
              action={
                <Switch>
                  <Match when={wayOut() === 'retry'}>
                    <Button variant="secondary" size="sm" loading={isRetrying()} onClick={() => void retry()}>
                      {t('common.retry')}
                    </Button>
                  </Match>
                  <Match when={wayOut()}>
                    <Button variant="secondary" size="sm" onClick={() => props.onChooseModel()}>
                      {t(wayOut() === 'other-model' ? 'composer.chooseOtherModel' : 'composer.connectProvider')}
                    </Button>
                  </Match>
                </Switch>
              }
              onDismiss={() => dismiss(shown())}
            />
          );
        }}
      </Show>
    </div>
  );
};
