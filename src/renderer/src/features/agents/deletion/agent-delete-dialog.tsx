import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';

interface AgentDeleteDialogProps {
  readonly agent: AgentProfile;
  readonly onClose: () => void;
  readonly onConfirm: () => void;
}

/** The deletion itself can be taken back for a while. */
export const AgentDeleteDialog = (props: AgentDeleteDialogProps) => {
  const { t } = useText();
  return (
    <ConfirmDialog
      open
      tone="destructive"
      media={<AgentAvatar agent={props.agent} style={{ '--agent-avatar-size': '44px' }} />}
      title={t('sidebar.delete.title', { name: props.agent.name })}
      description={
        <>
          {t('sidebar.delete.agentDescription')} <strong>{t('sidebar.delete.agentFiles')}</strong>
        </>
      }
      confirmLabel={t('common.delete')}
      initialFocus="cancel"
      onCancel={props.onClose}
      onConfirm={() => {
        props.onConfirm();
        props.onClose();
      }}
    />
  );
};
