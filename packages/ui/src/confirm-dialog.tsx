import { createSignal, type JSX, Show } from 'solid-js';
import { Button } from './button.tsx';
import './confirm-dialog.css';
import { Dialog } from './dialog.tsx';
import { useText } from './text.tsx';

export interface ConfirmDialogProps {
  open: boolean;
  /** "destructive" colours what cannot be undone. */
  tone?: 'default' | 'destructive';
  icon?: JSX.Element;
  confirmIcon?: JSX.Element;
  /** A picture of what the question is about. */
  media?: JSX.Element;
  mediaPlacement?: 'beside' | 'above';
  title: JSX.Element;
  description?: JSX.Element;
  children?: JSX.Element;
  /** What went wrong. The dialog stays open until it is answered again. */
  error?: JSX.Element;
  confirmLabel: string;
  cancelLabel?: string;
  /** Stands on the button while `onConfirm` runs. */
  pendingLabel?: string;
  /** The caller's own sign that the work runs, beside the promise of `onConfirm`. */
  pending?: boolean;
  /** The work goes on without the dialog, so it may be closed meanwhile. */
  dismissWhilePending?: boolean;
  /** "cancel" where Enter must not do it by itself. */
  initialFocus?: 'confirm' | 'cancel';
  /** What takes the focus afterwards, when that is not what had it before. */
  restoreFocusTarget?: HTMLElement | undefined;
  /** Called by the button, by Escape and by a press beside the dialog. */
  onCancel: () => void;
  onConfirm: () => unknown;
}

/** Asks before something is done. The caller closes it: by `open`, in answer to `onCancel` or at the end of `onConfirm`. */
export const ConfirmDialog = (props: ConfirmDialogProps) => {
  const text = useText();
  const [running, setRunning] = createSignal(false);
  const [failure, setFailure] = createSignal<unknown>();
  let cancelButton: HTMLElement | undefined;
  let confirmButton: HTMLElement | undefined;

  const pending = () => running() || (props.pending ?? false);
  const error = () =>
    props.error ?? (failure() === undefined ? undefined : text.errorMessage(failure(), text.t('dialog.failed')));

  const cancel = () => {
    if (!pending() || props.dismissWhilePending) props.onCancel();
  };
  const confirm = async () => {
    setFailure(undefined);
    setRunning(true);
    try {
      await props.onConfirm();
    } catch (reason) {
      setFailure(() => reason ?? new Error());
    } finally {
      setRunning(false);
    }
  };

  return (
    <Dialog open={props.open} onOpenChange={(open) => open || cancel()}>
      <Dialog.Content
        role="alertdialog"
        size="sm"
        class="tevu-confirm"
        overlayClass="tevu-confirm-overlay"
        aria-busy={pending()}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          setFailure(undefined);
          // Once this layer counts as part of the one that opened it, which the focus may not leave.
          queueMicrotask(() => (props.initialFocus === 'cancel' ? cancelButton : confirmButton)?.focus());
        }}
        onCloseAutoFocus={(event) => {
          if (event.defaultPrevented || !props.restoreFocusTarget?.isConnected) return;
          event.preventDefault();
          props.restoreFocusTarget.focus();
        }}
      >
        <div class="tevu-confirm-head" data-media={props.media ? (props.mediaPlacement ?? 'beside') : undefined}>
          {props.media}
          <div>
            <Dialog.Title class="tevu-confirm-title">
              {props.icon}
              {props.title}
            </Dialog.Title>
            <Show when={props.description}>
              <Dialog.Description>{props.description}</Dialog.Description>
            </Show>
          </div>
        </div>
        {props.children}
        <div role="alert" class="tevu-confirm-error">
          {error()}
        </div>
        <Dialog.Actions>
          <Button
            ref={(element: HTMLElement) => (cancelButton = element)}
            variant="secondary"
            data-sound-close=""
            disabled={pending() && !props.dismissWhilePending}
            onClick={cancel}
          >
            {props.cancelLabel ?? text.t('common.cancel')}
          </Button>
          <Button
            ref={(element: HTMLElement) => (confirmButton = element)}
            variant={props.tone === 'destructive' ? 'destructive' : 'default'}
            loading={pending()}
            loadingLabel={props.pendingLabel}
            onClick={confirm}
          >
            {props.confirmIcon}
            {props.confirmLabel}
          </Button>
        </Dialog.Actions>
      </Dialog.Content>
    </Dialog>
  );
};
