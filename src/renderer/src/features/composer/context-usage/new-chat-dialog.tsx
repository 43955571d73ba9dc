/*
 * Asks for confirmation and then runs the `start` it was given. The parent owns `open`; this
 * component keeps only the last failure, and asks to be closed through `onClose`. Success closes
 * the dialog, a failure leaves it open with the message and its reference, so the person can
 * confirm again or cancel.
 */
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { AgentAvatar, type AgentFace } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';

interface NewChatDialogProps {
  readonly open: boolean;
  readonly agent: AgentFace & { readonly name: string };
  /** The agent forgets the chat. */
  readonly start: () => Promise<unknown>;
  readonly onClose: () => void;
  readonly restoreFocusTarget?: HTMLElement | undefined;
}

/** Asks before an agent forgets what was said. */
export const AgentNewChatDialog = (props: NewChatDialogProps) => {
  const { t, errorDetails } = useText();
  const [failure, setFailure] = createSignal<ReturnType<typeof errorDetails> | null>(null);
  // Used for cancelling and after success. The component can stay mounted while `open` is false,
  // so a failure that was not cleared here would show again at the next opening.
  const close = (): void => {
    setFailure(null);
    props.onClose();
  };
  const confirm = async (): Promise<void> => {
    // Takes the old error away while the new try runs.
    setFailure(null);
    try {
      await props.start();
      // Must wait for `start`: closing earlier would hide a failure, which has no other place to
      // appear.
      close();
    } catch (reason) {
      setFailure(errorDetails(reason, t('agentSettings.newChat.failed')));
    }
  };
  return (
    <ConfirmDialog
      open={props.open}
      initialFocus="cancel"
      media={<AgentAvatar agent={props.agent} style={{ '--agent-avatar-size': '44px' }} />}
      title={t('agentSettings.newChat.confirmTitle', { name: props.agent.name })}
      description={t('agentSettings.newChat.confirmDescription')}
      confirmLabel={t('agentSettings.newChat.confirm')}
      error={
        <Show when={failure()}>
          {(shown) => (
            <>
              {shown().message}
              <ErrorReference reference={shown().reference} />
            </>
          )}
        </Show>
      }
      restoreFocusTarget={props.restoreFocusTarget}
      onCancel={close}
      onConfirm={confirm}
    />
  );
};
