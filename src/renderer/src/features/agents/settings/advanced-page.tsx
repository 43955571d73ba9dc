import { agentProviderDescriptor, takesMessagesAtWork } from '@tevu/contracts/agent-providers';
import {
  AGENT_TASK_LIMIT,
  agentNewChatAllowed,
  agentQuickAcknowledgementEnabled,
  BUSY_MESSAGE_MODES,
  type BusyMessageMode,
  isProviderId,
} from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { SettingsField } from '@tevu/ui/features/settings/settings-panel.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemTitle } from '@tevu/ui/item.tsx';
import { providerDisplayName } from '@tevu/ui/provider-names.ts';
import { Select } from '@tevu/ui/select.tsx';
import { SwitchField } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, type JSX, Show } from 'solid-js';
import { conversationPort } from '../../../ports.ts';
import { AgentNewChatDialog } from '../../composer/context-usage/new-chat-dialog.tsx';
import { useChatView } from '../../conversation/timeline/chat-view.ts';
import { useTurns } from '../../conversation/turns-context.tsx';
import { useSettings } from '../../settings/settings-context.tsx';
import { useAgentActions } from '../agent-actions-context.tsx';
import { AgentDeleteDialog } from '../deletion/agent-delete-dialog.tsx';
import { useAgentSettings } from './agent-settings.ts';

const APP_DEFAULT = 'default';

interface ActionRowProps {
  readonly title: string;
  readonly description: string;
  readonly children: JSX.Element;
}
const ActionRow = (props: ActionRowProps) => (
  <Item>
    <ItemContent>
      <ItemTitle>{props.title}</ItemTitle>
      <ItemDescription>{props.description}</ItemDescription>
    </ItemContent>
    <ItemActions>{props.children}</ItemActions>
  </Item>
);

/** What happens to a message that comes while the agent works. */
const BusyMessages = () => {
  const { t } = useText();
  const { generalSettings } = useSettings();
  const { agent, busyMessageMode } = useAgentSettings();
  const options = createMemo(() => [
    {
      id: APP_DEFAULT,
      text: t(
        generalSettings().busyMessageMode === 'steer'
          ? 'agentSettings.busyMessage.appDefaultSteer'
          : 'agentSettings.busyMessage.appDefaultQueue',
      ),
    },
    ...BUSY_MESSAGE_MODES.map((id) => ({ id, text: t(`agentSettings.busyMessage.${id}`) })),
  ]);
  return (
    <SettingsField label={t('agentSettings.busyMessage.title')}>
      <Select
        options={options()}
        optionValue="id"
        optionTextValue="text"
        value={options().find(({ id }) => id === (busyMessageMode.value() ?? APP_DEFAULT)) ?? null}
        onChange={(option) => {
          const mode = option && option.id !== APP_DEFAULT ? (option.id as BusyMessageMode) : null;
          if (option && mode !== busyMessageMode.value()) busyMessageMode.change(mode);
        }}
      />
      <Show when={!takesMessagesAtWork(agent.provider)}>
        <p class="agent-settings-note">
          {t('agentSettings.busyMessage.steerUnsupported', { provider: providerDisplayName(agent.provider) })}
        </p>
      </Show>
    </SettingsField>
  );
};

const TASK_LIMITS = Array.from({ length: AGENT_TASK_LIMIT.maximum }, (_, index) => index + 1);

/** How many threads the agent works on beside its chat. */
const TaskLimit = () => {
  const { t } = useText();
  const { agent, taskLimit } = useAgentSettings();
  const options = [
    { id: APP_DEFAULT, limit: null, text: t('agentSettings.taskLimit.appDefault', { count: AGENT_TASK_LIMIT.default }) },
    ...TASK_LIMITS.map((limit) => ({ id: String(limit), limit, text: String(limit) })),
  ];
  const hasOneTurn = () => isProviderId(agent.provider) && agentProviderDescriptor(agent.provider).oneTurnAtATime;
  return (
    <SettingsField label={t('agentSettings.taskLimit.title')}>
      <Select
        options={options}
        optionValue="id"
        optionTextValue="text"
        value={options.find(({ limit }) => limit === taskLimit.value()) ?? null}
        onChange={(option) => void (option && option.limit !== taskLimit.value() && taskLimit.change(option.limit))}
      />
      <Show when={hasOneTurn()}>
        <p class="agent-settings-note">
          {t('agentSettings.taskLimit.oneTurn', { provider: providerDisplayName(agent.provider) })}
        </p>
      </Show>
    </SettingsField>
  );
};

export const AdvancedPage = () => {
  const { t } = useText();
  const turns = useTurns();
  const { target } = useChatView();
  const { deleteAgent } = useAgentActions();
  const { generalSettings } = useSettings();
  const { agent, allowNewChat, quickAcknowledgement } = useAgentSettings();
  const [question, setQuestion] = createSignal<'new-chat' | 'delete' | null>(null);
  const defaults = () => generalSettings().agentDefaults;
  return (
    <>
      <BusyMessages />
      <TaskLimit />
      <SwitchField
        label={t('agentSettings.agentNewChat.title')}
        description={t('agentSettings.agentNewChat.description')}
        checked={allowNewChat.value() ?? agentNewChatAllowed({}, defaults())}
        onChange={allowNewChat.change}
      />
      <SwitchField
        label={t('agentSettings.quickAcknowledgement.title')}
        description={t('agentSettings.quickAcknowledgement.description')}
        checked={quickAcknowledgement.value() ?? agentQuickAcknowledgementEnabled({}, defaults())}
        onChange={quickAcknowledgement.change}
      />
      <ActionRow title={t('agentSettings.newChat.title')} description={t('agentSettings.newChat.description')}>
        <Button
          variant="outline"
          size="sm"
          aria-label={t('agentSettings.newChat.confirm')}
          aria-haspopup="dialog"
          disabled={turns.activeTurns[agent.id] !== undefined}
          onClick={() => setQuestion('new-chat')}
        >
          {t('agentSettings.newChat.button')}
        </Button>
      </ActionRow>
      <ActionRow title={t('agentSettings.delete.title')} description={t('agentSettings.delete.description')}>
        <Button
          variant="destructive"
          size="sm"
          aria-label={t('agentSettings.delete.title')}
          aria-haspopup="dialog"
          onClick={() => setQuestion('delete')}
        >
          {t('agentSettings.delete.button')}
        </Button>
      </ActionRow>
      <AgentNewChatDialog
        open={question() === 'new-chat'}
        agent={agent}
        start={() => conversationPort().agent.clearAgentContext(target.id, target.serverId)}
        onClose={() => setQuestion(null)}
      />
      <Show when={question() === 'delete'}>
        <AgentDeleteDialog agent={agent} onClose={() => setQuestion(null)} onConfirm={() => deleteAgent(agent.id)} />
      </Show>
    </>
  );
};
