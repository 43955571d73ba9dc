import {
  agentNewChatAllowed,
  agentQuickAcknowledgementEnabled,
  BUSY_MESSAGE_MODES,
  type BusyMessageMode,
} from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { SettingsField } from '@tevu/ui/features/settings/settings-panel.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemTitle } from '@tevu/ui/item.tsx';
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
  const { busyMessageMode } = useAgentSettings();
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
      {/* TODO(tasks): how many tasks of the agent run at once. */}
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
