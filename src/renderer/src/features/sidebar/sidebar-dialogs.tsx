import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { Button } from '@tevu/ui/button.tsx';
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Match, Switch } from 'solid-js';
import { useAgentActions } from '../agents/agent-actions-context.tsx';
import { AgentDeleteDialog } from '../agents/deletion/agent-delete-dialog.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { useAgents } from '../workspace/agents-context.tsx';
import { useSidebar } from './sidebar-context.tsx';

/** What the person is asked in a dialog. */
export interface SidebarQuestion {
  readonly kind: 'rename-agent' | 'delete-agent' | 'delete-section';
  readonly id: string;
}

interface AgentDialogProps {
  readonly agent: AgentProfile;
  readonly onClose: () => void;
}

const RenameAgentDialog = (props: AgentDialogProps) => {
  const { t, errorMessage } = useText();
  const { updateAgent } = useAgents();
  const [name, setName] = createSignal(props.agent.name);
  const [error, setError] = createSignal<string | null>(null);
  const [isBusy, setBusy] = createSignal(false);
  const save = async (event: Event): Promise<void> => {
    event.preventDefault();
    if (isBusy()) return;
    if (name().trim() === '') {
      setError(t('sidebar.rename.required'));
      return;
    }
    setBusy(true);
    setError(null);
    try {
      if (name().trim() !== props.agent.name) await updateAgent(props.agent.id, { name: name().trim() });
      props.onClose();
    } catch (failure) {
      setError(errorMessage(failure, t('agent.error.settingsFailed')));
    } finally {
      setBusy(false);
    }
  };
  return (
    <Dialog open onOpenChange={(open) => open || props.onClose()}>
      <Dialog.Content size="sm">
        <form onSubmit={(event) => void save(event)}>
          <Dialog.Title>{t('sidebar.rename.title', { name: props.agent.name })}</Dialog.Title>
          <Field label={t('sidebar.rename.label')} error={error()} class="sidebar-dialog-field">
            <Input
              value={name()}
              maxLength={INPUT_LIMITS.agentName}
              autocomplete="off"
              onInput={(event) => setName(event.currentTarget.value)}
            />
          </Field>
          <Dialog.Actions>
            <Button variant="secondary" disabled={isBusy()} onClick={props.onClose}>
              {t('common.cancel')}
            </Button>
            <Button type="submit" loading={isBusy()}>
              {t('common.save')}
            </Button>
          </Dialog.Actions>
        </form>
      </Dialog.Content>
    </Dialog>
  );
};

/** The dialogs of the sidebar, of which at most one is open. */
export const SidebarDialogs = (props: { readonly question: SidebarQuestion | null; readonly onClose: () => void }) => {
  const { t } = useText();
  const { agentOf } = useAgents();
  const { deleteAgent } = useAgentActions();
  const sidebar = useSidebar();
  const about = (kind: SidebarQuestion['kind']) => (props.question?.kind === kind ? props.question.id : undefined);
  const sectionToDelete = () => sidebar.sidebarLayout().sections.find(({ id }) => id === about('delete-section'));
  return (
    <Switch>
      <Match when={agentOf(about('rename-agent'))}>
        {(agent) => <RenameAgentDialog agent={agent()} onClose={props.onClose} />}
      </Match>
      <Match when={agentOf(about('delete-agent'))}>
        {(agent) => <AgentDeleteDialog agent={agent()} onClose={props.onClose} onConfirm={() => deleteAgent(agent().id)} />}
      </Match>
      <Match when={sectionToDelete()}>
        {(section) => (
          <ConfirmDialog
            open
            tone="destructive"
            title={t('sidebar.delete.title', { name: section().name })}
            description={t('sidebar.delete.sectionDescription')}
            confirmLabel={t('common.delete')}
            pendingLabel={t('sidebar.delete.pending')}
            onCancel={props.onClose}
            onConfirm={async () => {
              await sidebar.applySidebarLayoutAction({ type: 'delete', sectionId: section().id });
              props.onClose();
            }}
          />
        )}
      </Match>
    </Switch>
  );
};
