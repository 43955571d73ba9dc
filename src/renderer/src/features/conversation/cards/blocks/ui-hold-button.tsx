import { Button, type ButtonProps } from '@tevu/ui/button.tsx';
import { createSignal, onCleanup, splitProps } from 'solid-js';

interface UiHoldButtonProps extends Omit<ButtonProps, 'onClick'> {
  readonly holdMs: number;
  /** It was held to the end. */
  readonly onHold: () => void;
  /** It was only pressed. */
  readonly onPress: () => void;
}

const HOLD_KEYS = ['Enter', ' '];

/** A button that acts only when it is held for a while. */
export const UiHoldButton = (props: UiHoldButtonProps) => {
  const [own, rest] = splitProps(props, ['holdMs', 'onHold', 'onPress']);
  const [holding, setHolding] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The click that ends a hold is no press. */
  let isDone = false;

  const stop = (): void => {
    clearTimeout(timer);
    setHolding(false);
  };
  const start = (): void => {
    if (rest.disabled || holding()) return;
    isDone = false;
    setHolding(true);
    timer = setTimeout(() => {
      stop();
      isDone = true;
      own.onHold();
    }, own.holdMs);
  };
  onCleanup(stop);

  return (
    <Button
      {...rest}
      class="ui-hold-button"
      data-holding={holding() ? '' : undefined}
      style={{ '--ui-block-hold-duration': `${own.holdMs}ms` }}
      onPointerDown={(event) => event.button === 0 && event.currentTarget.closest('[aria-disabled="true"]') === null && start()}
      onPointerUp={stop}
      onPointerLeave={stop}
      onPointerCancel={stop}
      onBlur={stop}
      onKeyDown={(event) => {
        if (!HOLD_KEYS.includes(event.key)) return;
        // Else the key would press the button as well.
        event.preventDefault();
        if (!event.repeat) start();
      }}
      onKeyUp={(event) => {
        if (!HOLD_KEYS.includes(event.key)) return;
        event.preventDefault();
        stop();
      }}
      onClick={() => {
        stop();
        if (isDone) isDone = false;
        else if (!rest.disabled) own.onPress();
      }}
    />
  );
};
