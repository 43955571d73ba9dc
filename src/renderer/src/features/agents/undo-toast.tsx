import { useText } from '@tevu/ui/text.tsx';
import { type ToastOptions, toast } from '@tevu/ui/toast.tsx';
import './undo-toast.css';

/** How long a deletion can be taken back. The time stands still while the pointer or the focus is on it, or the page out of sight. */
export const UNDO_MS = 8000;

interface UndoOffer extends Pick<ToastOptions, 'description' | 'icon'> {
  readonly title: string;
  readonly undo: () => void;
  /** Runs when nobody took it back. */
  readonly carryOut: () => void;
}

/** Says what is gone, and offers it back for a while. Exactly one of the two functions runs, once. */
export const offerUndo = ({ title, undo, carryOut, ...look }: UndoOffer): void => {
  let isOpen = true;
  const settle = (run: () => void) => (): void => {
    if (!isOpen) return;
    isOpen = false;
    run();
  };
  toast(title, {
    ...look,
    class: 'undo-toast',
    duration: UNDO_MS,
    closeButton: false,
    action: { label: useText().t('agent.deleteUndo.action'), onClick: settle(undo) },
    onAutoClose: settle(carryOut),
    onDismiss: settle(carryOut),
  });
};
