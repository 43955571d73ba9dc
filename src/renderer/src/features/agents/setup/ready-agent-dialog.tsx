import { Alert, AlertContent, AlertDescription } from '@tevu/ui/alert.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import type { ReadyAgent } from '../ready-agents.ts';
import type { AgentMaking } from './agent-making.ts';
import './ready-agent-dialog.css';

interface ReadyAgentDialogProps {
  readonly agent: ReadyAgent;
  readonly making: AgentMaking;
  readonly onClose: () => void;
}

/** Shows a ready agent, which is then added as it is, or changed first. */
export const ReadyAgentDialog = (props: ReadyAgentDialogProps) => {
  const { t, errorDetails } = useText();
  const [isAdding, setAdding] = createSignal(false);
  const [failure, setFailure] = createSignal<ReturnType<typeof errorDetails> | null>(null);
  let addButton!: HTMLElement;
  const add = (): void => {
    setAdding(true);
    setFailure(null);
    props.making
      .addExample(props.agent)
      .catch((reason: unknown) => setFailure(errorDetails(reason, t('agent.error.createFailed'))))
      .finally(() => setAdding(false));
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
        <Show when={failure()}>
          {(details) => (
            <Alert tone="danger" role="alert">
              <AlertContent>
                <AlertDescription>{details().message}</AlertDescription>
                <ErrorReference reference={details().reference} />
              </AlertContent>
            </Alert>
          )}
        </Show>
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
