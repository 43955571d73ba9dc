import { Badge } from '@tevu/ui/badge.tsx';
import { ClockIcon } from '@tevu/ui/icon.tsx';
import { providerDisplayName } from '@tevu/ui/provider-names.ts';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, Show, untrack } from 'solid-js';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useAgentChatView } from '../timeline/chat-view.ts';
import { answerMeta } from '../timeline/messages/answer-meta.ts';
import { useTurns } from '../turns-context.tsx';
import { modelChange, type Runtime } from './model-change.ts';

/** While a turn runs: that the next one will run on something else. */
export const ModelChangeBadge = () => {
  const { t } = useText();
  const { agent } = useAgentChatView();
  const { activeTurns } = useTurns();
  const { agentStatus, modelOptions } = useAgents();
  const own = (): Runtime => {
    const { provider, model, reasoningEffort, providerAccountId } = agent;
    return { provider, model, reasoningEffort, providerAccountId };
  };
  /** As the turn began. */
  const running = createMemo(() => (activeTurns[agent.id] === undefined ? null : untrack(own)));
  const accountName = ({ provider, providerAccountId }: Runtime): string => {
    const accounts = agentStatus()?.providers?.find(({ id }) => id === provider)?.accounts ?? [];
    const at = accounts.findIndex(({ id }) => id === (providerAccountId ?? 'default'));
    const account = accounts[at];
    return account?.label ?? account?.email ?? t('provider.account.numbered', { number: at + 1 });
  };
  const change = createMemo(() => {
    const now = running();
    return (
      now &&
      modelChange(now, agent.pendingRuntime ?? own(), {
        provider: ({ provider }) => providerDisplayName(provider),
        account: accountName,
        model: (runtime) => answerMeta(runtime, undefined, modelOptions() ?? []).model,
        effort: ({ reasoningEffort }) => t(`provider.effort.${reasoningEffort}`),
      })
    );
  });
  return (
    <Show when={change()}>
      {(told) => {
        const detail = () => t('conversation.header.modelNextTurnDetail', told());
        return (
          <Badge variant="info-light" class="conversation-model-pending" role="status" title={detail()}>
            <ClockIcon size="xs" />
            {t('conversation.header.modelNextTurn')}
            <span>{detail()}</span>
          </Badge>
        );
      }}
    </Show>
  );
};
