import { Badge } from '@tevu/ui/badge.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useSidePanel } from '../panel/side-panel-context.ts';
import { useAgentChatView } from '../timeline/chat-view.ts';

/** Warns of an agent that never asks, and leads to where that can be changed. */
export const ApprovalBadge = () => {
  const { t } = useText();
  const { permissions } = useAgentChatView();
  const { openSidePanelPane } = useSidePanel();
  return (
    <Show when={permissions.approvalMode() === 'full'}>
      <button
        type="button"
        class="conversation-risk"
        title={t('agentSettings.approval.fullNote')}
        onClick={() => openSidePanelPane('settings')}
      >
        <Badge variant="warning-light">{t('agentSettings.approval.full')}</Badge>
      </button>
    </Show>
  );
};
