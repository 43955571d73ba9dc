/*
 * Wraps the shared button so that it starts the creation of a space, or tells why it cannot while
 * the host is offline. Offline it gets `aria-disabled` instead of `disabled`, which keeps it
 * focusable for its tooltip, and the click does nothing. Online it is truly disabled while a
 * switch of spaces is pending.
 */
import { Button, type ButtonProps } from '@tevu/ui/button.tsx';
import { addLabelTooltip } from '@tevu/ui/label-tooltip.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { splitProps } from 'solid-js';
import type { HostSpaces } from './host-spaces.ts';

interface CreateSpaceButtonProps extends ButtonProps {
  readonly controller: HostSpaces;
  /** Names a button that shows a sign only. */
  readonly label?: string;
  readonly onCreate: () => void;
}

/** Without its host a space cannot be made: the button stays where it is and says why. */
export const CreateSpaceButton = (props: CreateSpaceButtonProps) => {
  const { t } = useText();
  const [own, rest] = splitProps(props, ['controller', 'label', 'onCreate']);
  const isOffline = () => own.controller.offline();
  // The ref runs once, so the getters work out text and state when they are read, not when the
  // button is made.
  const explain = (button: HTMLElement): void =>
    addLabelTooltip(button, {
      get content() {
        return isOffline() ? t('space.offline.mutations') : own.label;
      },
      get disabled() {
        return !isOffline() && own.label === undefined;
      },
    });
  return (
    <Button
      variant="ghost"
      {...rest}
      ref={explain}
      aria-label={own.label}
      aria-disabled={isOffline() ? 'true' : undefined}
      data-sound-tap={isOffline() ? undefined : ''}
      disabled={!isOffline() && own.controller.pendingId() !== null}
      onClick={() => isOffline() || own.onCreate()}
    />
  );
};
