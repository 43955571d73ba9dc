import { Dialog as KobalteDialog, useDialogContext } from '@kobalte/core/dialog';
import { type ComponentProps, createSignal, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './dialog.css';
import { createFocusRestore } from './focus-restore.ts';
import { XIcon } from './icon.tsx';
import { IconButton } from './icon-button.tsx';
import { createLeaveMotion } from './leave-motion.ts';
import { OverlayHostProvider } from './overlay-host.ts';
import './overlay.css';
import { useText } from './text.tsx';

const Root = (props: ComponentProps<typeof KobalteDialog>) => <KobalteDialog {...props} />;

export interface DialogContentProps extends Omit<ComponentProps<'div'>, 'ref' | 'style'> {
  /** The element's kind, such as "section" or "form". */
  as?: 'div' | 'section' | 'form' | 'article';
  /** 400, 520 or 720 px wide, and never wider than the window. */
  size?: 'sm' | 'md' | 'lg';
  mount?: Element | undefined;
  overlayClass?: string;
  /** Called as the focus enters. Preventing the event leaves it to the caller. */
  onOpenAutoFocus?: (event: Event) => void;
  /** Called as the focus goes back to where it was. Preventing the event leaves the focus alone. */
  onCloseAutoFocus?: (event: Event) => void;
  /** Called on a press beside the dialog. Preventing the event keeps it open. */
  onPointerDownOutside?: (event: Event) => void;
  onEscapeKeyDown?: (event: KeyboardEvent) => void;
}

const Panel = (props: DialogContentProps) => {
  const [own, rest] = splitProps(props, ['size', 'mount', 'class', 'overlayClass', 'children', 'onCloseAutoFocus']);
  const [host, setHost] = createSignal<HTMLElement>();
  const focus = createFocusRestore();
  const mount = () => own.mount ?? document.body;
  const leave = createLeaveMotion(mount);
  return (
    <>
      <KobalteDialog.Overlay ref={createLeaveMotion(mount)} class={cx('tevu-dialog-overlay', own.overlayClass)} />
      <KobalteDialog.Content
        ref={(panel: HTMLElement) => {
          focus.bind(panel);
          leave(panel);
        }}
        class={cx('tevu-dialog', own.class)}
        data-size={own.size ?? 'md'}
        onCloseAutoFocus={(event: Event) => {
          own.onCloseAutoFocus?.(event);
          if (!event.defaultPrevented) focus.restore();
        }}
        {...rest}
      >
        <OverlayHostProvider value={host}>
          <div class="tevu-dialog-frame">{own.children}</div>
        </OverlayHostProvider>
        <div ref={setHost} />
      </KobalteDialog.Content>
    </>
  );
};

const Content = (props: DialogContentProps) => (
  <KobalteDialog.Portal mount={props.mount ?? document.body}>
    <Panel {...props} />
  </KobalteDialog.Portal>
);

const Title = (props: ComponentProps<'h2'>) => <KobalteDialog.Title {...props} class={cx('tevu-dialog-title', props.class)} />;

const Description = (props: ComponentProps<'p'>) => (
  <KobalteDialog.Description {...props} class={cx('tevu-dialog-description', props.class)} />
);

/** The cross in the corner. It stands last, so that the focus does not begin on it. */
const Close = () => {
  const text = useText();
  const dialog = useDialogContext();
  return (
    <IconButton label={text.t('common.close')} class="tevu-dialog-close" data-sound-close="" onClick={() => dialog.close()}>
      <XIcon />
    </IconButton>
  );
};

/** The row of buttons at the end. The one that does the thing stands last. */
const Actions = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-dialog-actions', props.class)} />;

/**
 * A modal dialog. Every wish to close it arrives in `onOpenChange`. It always has a `Title`; the class
 * `tevu-visually-hidden` keeps that for screen readers.
 */
export const Dialog = Object.assign(Root, { Content, Title, Description, Actions, Close });
