import { currentText } from '@tevu/ui/text.tsx';
import { removeToast, type ToastId, type ToastOptions, toast } from '@tevu/ui/toast.tsx';
import './undo-toast.css';

/** How long a deletion can be taken back. The time stands still while the pointer or the focus is on it, or the page out of sight. */
const UNDO_MS = 8000;

/**
 * Says what is gone, and offers it back for a while. Answers whether the person took it back. Aborting the signal takes the offer
 * away, and counts as taken back.
 */
export const offerUndo = (
  title: string,
  look: Pick<ToastOptions, 'description' | 'icon'>,
  signal?: AbortSignal,
): Promise<boolean> =>
  new Promise((resolve) => {
    let shown: ToastId;
    signal?.addEventListener('abort', () => {
      removeToast(shown);
      resolve(true);
    });
    const show = (): void => {
      shown = toast(title, {
        ...look,
        class: 'undo-toast',
        duration: UNDO_MS,
        closeButton: false,
        action: { label: currentText().t('agent.deleteUndo.action'), onClick: () => resolve(true) },
        onAutoClose: () => resolve(false),
        // Only the person and the time decide, not a screen that clears all toasts.
        onDismiss: show,
      });
    };
    show();
  });
