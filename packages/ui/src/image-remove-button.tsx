import { Button } from './button.tsx';
import { cx } from './cx.ts';
import { XIcon } from './icon.tsx';
import './image-remove-button.css';

export interface ImageRemoveButtonProps {
  label: string;
  disabled?: boolean | undefined;
  onClick?: ((event: MouseEvent) => void) | undefined;
  class?: string | undefined;
}

/** Takes a picture away. It sits on the corner of the element around it, which has the class `tevu-removable-image`. */
export const ImageRemoveButton = (props: ImageRemoveButtonProps) => (
  <Button
    variant="destructive-ghost"
    size="icon-xs"
    class={cx('tevu-image-remove-button', props.class)}
    aria-label={props.label}
    title={props.label}
    disabled={props.disabled}
    onClick={(event) => props.onClick?.(event)}
    data-sound-tap="close"
  >
    <XIcon />
  </Button>
);
