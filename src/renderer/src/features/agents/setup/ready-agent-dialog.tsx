import { Button } from '@tevu/ui/button.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { useAgents } from '../../workspace/agents-context.tsx';
import type { ReadyAgent } from '../ready-agents.ts';
import type { AgentMaking } from './agent-making.ts';
import './ready-agent-dialog.css';
import { type Failure, SetupFailure } from './setup-failure.tsx';

interface ReadyAgentDialogProps {
  readonly agent: ReadyAgent;
  readonly making: AgentMaking;
  readonly onClose: () => void;
}

/** Shows a ready agent, which is then added as it is, or changed first. */
export const ReadyAgentDialog = (props: ReadyAgentDialogProps) => {
  const { t } = useText();
  const isAdding = useAgents().creatingAgent;
  const [failure, setFailure] = createSignal<Failure | null>(null);
  let addButton!: HTMLElement;
  const add = (): void => {
    setFailure(null);
    props.making.addExample(props.agent).catch((reason: unknown) => setFailure({ reason, fallback: 'agent.error.createFailed' }));
  };

  return (
    <Dialog open onOpenChange={() => isAdding() || props.onClose()}>
      <Dialog.Content
        size="sm"
        class="ready-agent"
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          addButton.focus();
        }}
      >
        <header>
          <AgentAvatar seed={props.agent.avatarSeed} hue={props.agent.avatarHue} />
          <div>
            <Dialog.Title>{t(props.agent.name)}</Dialog.Title>
            <Dialog.Description>{t(props.agent.title)}</Dialog.Description>
          </div>
        </header>
        <p>{t(props.agent.purpose)}</p>
        <dl>
          <dt>{t('provider.picker.model')}</dt>
          <dd>{props.making.exampleSettings().modelLabel ?? t('agent.example.anyModel')}</dd>
          <Show when={props.making.exampleSettings().backupLabel}>
            {(label) => (
              <>
                <dt>{t('agent.example.backupModel')}</dt>
                <dd>{label()}</dd>
              </>
            )}
          </Show>
        </dl>
        <SetupFailure failure={failure()} />
        <Dialog.Actions>
          <Button variant="secondary" disabled={isAdding()} onClick={() => props.making.editExample(props.agent)}>
            {t('agent.example.edit')}
          </Button>
          <Button
            ref={(element) => {
              addButton = element;
            }}
            loading={isAdding()}
            onClick={add}
          >
            {t('agent.example.add')}
          </Button>
        </Dialog.Actions>
        <Dialog.Close />
      </Dialog.Content>
    </Dialog>
  );
};
