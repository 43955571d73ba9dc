import { createSignal, onCleanup, Show, splitProps } from 'solid-js';
import { Button, type ButtonProps } from './button.tsx';
import { writeClipboardText } from './clipboard.ts';
import { CheckIcon, CopyIcon } from './icon.tsx';
import { IconButton } from './icon-button.tsx';
import { StableLabel } from './stable-label.tsx';
import { useText } from './text.tsx';

export interface CopyButtonProps extends Omit<ButtonProps, 'children' | 'onClick' | 'value'> {
  /** What goes to the clipboard. */
  value: string;
  /** "Copy", when absent. */
  label?: string | undefined;
  /** What it says after copying: "Copied", when absent. */
  copiedLabel?: string | undefined;
  /** Shows the icon alone, and the label in a tooltip. */
  iconOnly?: boolean | undefined;
  onCopyError?: ((error: unknown) => void) | undefined;
  /** Copies more than the words of `value`. */
  write?: (() => Promise<void>) | undefined;
}

/** How long the button says that it has copied. */
const copiedDuration = 2000;

export const CopyButton = (props: CopyButtonProps) => {
  const { t } = useText();
  const [own, rest] = splitProps(props, ['value', 'label', 'copiedLabel', 'iconOnly', 'onCopyError', 'write', 'variant', 'size']);
  const [isCopied, setCopied] = createSignal(false);
  let timer: number | undefined;
  onCleanup(() => clearTimeout(timer));

  const copy = async (): Promise<void> => {
    try {
      await (own.write ? own.write() : writeClipboardText(own.value));
      setCopied(true);
      clearTimeout(timer);
      timer = window.setTimeout(() => setCopied(false), copiedDuration);
    } catch (error) {
      own.onCopyError?.(error);
    }
  };
  const label = () => own.label ?? t('common.copy');
  const copiedLabel = () => own.copiedLabel ?? t('common.copied');
  const icon = () => (
    <Show when={isCopied()} fallback={<CopyIcon />}>
      <CheckIcon />
    </Show>
  );

  return (
    <Show
      when={own.iconOnly}
      fallback={
        <Button variant={own.variant ?? 'secondary'} size={own.size} {...rest} onClick={copy}>
          {icon()}
          <StableLabel labels={[label(), copiedLabel()]} active={isCopied() ? 1 : 0} live />
        </Button>
      }
    >
      <IconButton variant={own.variant} size={own.size} label={isCopied() ? copiedLabel() : label()} {...rest} onClick={copy}>
        {icon()}
      </IconButton>
    </Show>
  );
};
