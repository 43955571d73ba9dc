import {
  CHAT_VISUAL_FRAME_SANDBOX,
  type ChatVisualMessage,
  chatVisualFrameHeight,
  chatVisualReplyMessage,
  chatVisualThemeMessage,
  parseChatVisualMessage,
} from '@tevu/contracts/chat-visuals';
import { safeBrowserUrl } from '@tevu/contracts/external-links';
import { createEffect, createSignal, onCleanup, onMount, Show } from 'solid-js';
import { MaximizeIcon, XIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { useText } from '../../../text.tsx';
import { Lightbox } from '../lightbox/lightbox.tsx';
import { useMessageScope } from '../message-scope.tsx';
import { loosePicture } from '../pictures/vector-picture.tsx';
import './chat-visual.css';
import { pageTheme } from './page-theme.ts';

export interface ChatVisualProps {
  /** Where the page is served: only there do the limits hold that keep it from reaching out. */
  readonly src?: string | undefined;
  readonly title: string;
  /** What the agent asked for, in pixels. */
  readonly height?: number | undefined;
  /** Fills its place. */
  readonly fill?: boolean | undefined;
  readonly failed?: boolean | undefined;
}

/** A page that an agent wrote for the person. While it loads, and when it fails, its place stays as high as it will be. */
export const ChatVisual = (props: ChatVisualProps) => {
  const { t } = useText();
  return (
    <Show
      when={!props.failed && props.src}
      fallback={
        <div
          class="tevu-visual tevu-visual-placeholder"
          data-fill={props.fill ? '' : undefined}
          style={{ height: props.fill ? undefined : `${chatVisualFrameHeight(undefined, props.height)}px` }}
        >
          <Show when={props.failed}>{t('chat.visual.loadFailed', { title: props.title })}</Show>
        </div>
      }
    >
      <VisualFrame {...props} />
    </Show>
  );
};

/**
 * The frame of such a page. What reaches out of it happens only right after the person did something in it, and takes the
 * focus away from it, so one press is good for one thing.
 */
const VisualFrame = (props: ChatVisualProps) => {
  const { t } = useText();
  const scope = useMessageScope();
  const [reported, setReported] = createSignal<number>();
  const [isFull, setFull] = createSignal(false);
  const [picture, setPicture] = createSignal<{ readonly src: string; readonly name: string }>();
  let box: HTMLDialogElement | undefined;
  let frame: HTMLIFrameElement | undefined;

  /** A press inside the frame activates this page too, but the focus tells where it was. */
  const personActed = (): boolean => navigator.userActivation.isActive && document.activeElement === frame;
  const post = (message: object): void => frame?.contentWindow?.postMessage(message, '*');

  const enterFull = (): void => {
    box?.showModal();
    setFull(true);
  };
  const leaveFull = (): void => {
    if (isFull()) box?.close();
    setFull(false);
  };
  const takeFocus = (): void => frame?.blur();

  /** The answer to a request; notifications have none. */
  const act = (message: ChatVisualMessage): unknown => {
    switch (message.kind) {
      case 'size':
        setReported(message.height);
        return undefined;
      case 'open-link': {
        const address = safeBrowserUrl(message.url);
        if (address !== null && personActed()) {
          takeFocus();
          scope.onOpenLink?.(address);
        }
        return {};
      }
      case 'display-mode':
        if (message.mode === 'inline') leaveFull();
        else if (!isFull() && personActed()) enterFull();
        return { mode: isFull() ? 'fullscreen' : 'inline' };
      case 'message':
        if (!scope.onComposeMessage || !personActed()) return null;
        leaveFull();
        takeFocus();
        scope.onComposeMessage(message.text);
        return {};
      // What a person does not see must not speak in their name.
      case 'context':
      case 'refused':
        return null;
      case 'open-image':
        if (!personActed()) return undefined;
        leaveFull();
        takeFocus();
        setPicture({ src: message.src, name: message.name });
        return undefined;
      case 'key': {
        const { key } = message;
        if (key.key === 'Escape' && !key.metaKey && !key.ctrlKey) {
          leaveFull();
          return undefined;
        }
        const press = new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true, composed: true });
        if (!personActed() || !scope.isNavigationShortcut?.(press)) return undefined;
        leaveFull();
        takeFocus();
        frame?.dispatchEvent(press);
        return undefined;
      }
    }
  };
  const listen = ({ source, data }: MessageEvent): void => {
    if (source === null || source !== frame?.contentWindow) return;
    const message = parseChatVisualMessage(data);
    if (!message) return;
    const result = act(message);
    if ('id' in message) post(chatVisualReplyMessage(message.id, result));
  };
  onMount(() => addEventListener('message', listen));
  onCleanup(() => removeEventListener('message', listen));
  const showTheme = (): void => post(chatVisualThemeMessage(pageTheme()));
  createEffect(showTheme);

  return (
    <>
      <dialog
        ref={box}
        class="tevu-visual"
        data-fill={props.fill ? '' : undefined}
        role={isFull() ? undefined : 'group'}
        aria-label={props.title}
        onClose={() => setFull(false)}
      >
        <Show when={isFull()}>
          <header>
            <span>{props.title}</span>
            <IconButton size="icon-sm" label={t('chat.visual.exitFullScreen')} data-sound-close="" onClick={leaveFull}>
              <XIcon />
            </IconButton>
          </header>
        </Show>
        <iframe
          ref={frame}
          title={props.title}
          sandbox={CHAT_VISUAL_FRAME_SANDBOX}
          referrerpolicy="no-referrer"
          src={props.src}
          style={{ height: props.fill || isFull() ? undefined : `${chatVisualFrameHeight(reported(), props.height)}px` }}
          onLoad={showTheme}
        />
        <Show when={!isFull()}>
          <IconButton
            class="tevu-visual-expand"
            variant="secondary"
            size="icon-sm"
            label={t('chat.visual.fullScreen')}
            data-sound-open=""
            onClick={enterFull}
          >
            <MaximizeIcon />
          </IconButton>
        </Show>
      </dialog>
      <Show when={picture()}>
        {(shown) => (
          <Lightbox
            opening={{ index: 0, images: [loosePicture(shown().src, shown().name || props.title)] }}
            onClose={() => setPicture(undefined)}
          />
        )}
      </Show>
    </>
  );
};
