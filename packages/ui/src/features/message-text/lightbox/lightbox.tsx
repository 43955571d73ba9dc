import { Dialog as KobalteDialog } from '@kobalte/core/dialog';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createSignal, Index, onCleanup, onMount, Show } from 'solid-js';
import { ChevronLeftIcon, ChevronRightIcon, XIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { motionDuration, motionEasing, prefersReducedMotion } from '../../../motion.ts';
import { useText } from '../../../text.tsx';
import { isVectorType, VectorPicture } from '../pictures/vector-picture.tsx';
import { type Camera, FIT, mostScale, settled, zoomedAt, zoomKeyframes } from './camera.ts';
import { createGestures } from './gestures.ts';
import './lightbox.css';
import { createLightboxCommands, type LightboxActions, LightboxMenu } from './lightbox-menu.tsx';
import { createHiddenThumbnail, visiblePlace } from './thumbnails.ts';
import { ZoomControls } from './zoom-controls.tsx';

export interface LightboxOpening {
  readonly images: readonly AttachmentSummary[];
  /** The one that shows first. */
  readonly index: number;
  /** What was pressed: the picture grows out of it, and the focus returns to it. */
  readonly origin?: HTMLElement | undefined;
}

export interface LightboxProps extends LightboxActions {
  readonly opening: LightboxOpening;
  /** The small picture in the message that an image belongs to. */
  readonly thumbnail?: ((image: AttachmentSummary) => HTMLElement | undefined) | undefined;
  /** Called when its closing motion has ended. */
  readonly onClose: () => void;
}

const zoomStep = 1.5;

/** Pictures over the whole window, one at a time. */
export const Lightbox = (props: LightboxProps) => {
  const text = useText();
  const { t } = text;
  const images = () => props.opening.images;
  const [index, setIndex] = createSignal(props.opening.index);
  const shown = () => images()[index()];
  const [camera, setCamera] = createSignal<Camera>(FIT);
  const [zoom, setZoom] = createSignal(1);
  const [isClosing, setClosing] = createSignal(false);
  const [isBroken, setBroken] = createSignal(false);
  const isZoomed = () => camera().scale !== 1;
  const isVector = () => isVectorType(shown()?.mimeType ?? '');
  const focused = document.activeElement;
  const hiddenThumbnail = createHiddenThumbnail();
  let stage: HTMLDivElement | undefined;
  let picture: HTMLImageElement | undefined;
  let hasOpened = false;
  onCleanup(() => hiddenThumbnail.restore());

  const thumbnailOf = (place: number): HTMLElement | undefined => {
    const image = images()[place];
    return (image && props.thumbnail?.(image)) ?? (place === props.opening.index ? props.opening.origin : undefined);
  };

  /** Offset sizes ignore the zoom that the camera gives. */
  const move = (wanted: Camera): void => {
    if (!stage || !picture || picture.naturalWidth === 0) return void setCamera(FIT);
    const laidOut = { width: picture.offsetWidth, height: picture.offsetHeight };
    const most = mostScale(laidOut, picture.naturalWidth);
    const next = settled(wanted, laidOut, { width: stage.clientWidth, height: stage.clientHeight }, most);
    setCamera(next);
    setZoom((next.scale * laidOut.width) / picture.naturalWidth);
  };
  const zoomBy = (factor: number, point = { x: 0, y: 0 }): void =>
    move(zoomedAt(camera(), Math.max(camera().scale * factor, 1), point));

  const radiusOf = (element: Element | undefined): number =>
    element ? Number.parseFloat(getComputedStyle(element).borderTopLeftRadius) || 0 : 0;
  const growing = (thumbnail: HTMLElement | undefined): Keyframe[] | undefined => {
    const from = visiblePlace(thumbnail);
    return from && picture
      ? zoomKeyframes(from, picture.getBoundingClientRect(), radiusOf(thumbnail), radiusOf(picture))
      : undefined;
  };

  const loaded = (): void => {
    move(FIT);
    if (hasOpened || !picture) return;
    hasOpened = true;
    const keyframes = growing(thumbnailOf(index()));
    hiddenThumbnail.hide(thumbnailOf(index()));
    if (prefersReducedMotion()) return;
    const timing = { duration: motionDuration('--tevu-duration-overlay', 240), easing: motionEasing('--tevu-ease-sheet') };
    picture.animate(keyframes ?? [{ opacity: 0 }, {}], timing);
  };

  const go = (next: number, direction: 1 | -1): void => {
    if (next === index() || isClosing()) return;
    const count = images().length;
    const isNeighbour = count === 2 || next === (index() + direction + count) % count;
    setCamera(FIT);
    setBroken(false);
    setIndex(next);
    hiddenThumbnail.hide(thumbnailOf(next));
    if (prefersReducedMotion() || !picture) return;
    const from = isNeighbour ? { translate: `${direction * 64}px 0`, opacity: 0 } : { opacity: 0 };
    picture.animate([from, {}], {
      duration: motionDuration('--tevu-duration-slow', 200),
      easing: motionEasing('--tevu-ease-out'),
    });
  };
  const step = (direction: 1 | -1): void => {
    const count = images().length;
    go((index() + direction + count) % count, direction);
  };

  const close = async (): Promise<void> => {
    if (isClosing()) return;
    setClosing(true);
    const thumbnail = thumbnailOf(index());
    if (!prefersReducedMotion() && picture) {
      const keyframes = isZoomed() ? undefined : growing(thumbnail)?.toReversed();
      const timing = { duration: 190, easing: motionEasing('--tevu-ease-out'), fill: 'forwards' } as const;
      await picture.animate(keyframes ?? [{}, { opacity: 0 }], timing).finished.catch(() => {});
    }
    hiddenThumbnail.restore();
    props.onClose();
    requestAnimationFrame(() => {
      const target = thumbnail?.isConnected ? thumbnail : focused;
      if (target instanceof HTMLElement && target.isConnected) target.focus({ preventScroll: true });
    });
  };

  const gestures = createGestures({
    camera,
    move,
    step,
    middle: () => {
      const place = stage?.getBoundingClientRect();
      return place ? { x: place.left + place.width / 2, y: place.top + place.height / 2 } : { x: 0, y: 0 };
    },
  });
  const fromMiddle = ({ clientX, clientY }: MouseEvent) => {
    const place = stage?.getBoundingClientRect();
    return place ? { x: clientX - place.left - place.width / 2, y: clientY - place.top - place.height / 2 } : { x: 0, y: 0 };
  };

  const commands = createLightboxCommands(shown, props);
  const pressed = (event: KeyboardEvent): void => {
    const command = commands().find(({ matches }) => matches(event));
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey;
    const last = images().length - 1;
    const keys: Readonly<Partial<Record<string, () => void>>> = {
      ArrowLeft: () => step(-1),
      ArrowRight: () => step(1),
      Home: () => go(0, -1),
      End: () => go(last, 1),
      ...(isPlain && {
        '+': () => zoomBy(zoomStep),
        '=': () => zoomBy(zoomStep),
        '-': () => zoomBy(1 / zoomStep),
        '0': () => move(FIT),
      }),
    };
    const act = command?.run ?? keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };

  const clicked = (event: MouseEvent): void => {
    if (gestures.takesClick() || !(event.target instanceof Element)) return;
    if (!event.target.closest('button, a, img, [role="menu"]')) void close();
  };

  return (
    <KobalteDialog open onOpenChange={(open) => !open && void close()}>
      <KobalteDialog.Portal>
        <KobalteDialog.Overlay class="tevu-lightbox-backdrop" data-closing={isClosing() ? '' : undefined} />
        <KobalteDialog.Content
          ref={(panel: HTMLElement) => onMount(() => panel.focus({ preventScroll: true }))}
          class="tevu-lightbox"
          data-tevu-surface="dark"
          data-closing={isClosing() ? '' : undefined}
          tabIndex={-1}
          onOpenAutoFocus={(event: Event) => event.preventDefault()}
          onCloseAutoFocus={(event: Event) => event.preventDefault()}
          onKeyDown={pressed}
          onClick={clicked}
        >
          <KobalteDialog.Title class="tevu-visually-hidden">{shown()?.name}</KobalteDialog.Title>
          <LightboxMenu commands={commands()}>
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the dialog has a key for each of these */}
            <div
              ref={stage}
              class="tevu-lightbox-stage"
              data-zoomed={isZoomed() ? '' : undefined}
              onPointerDown={(event) => {
                if (event.button === 0) gestures.down(event);
              }}
              onPointerMove={gestures.moved}
              onPointerUp={gestures.up}
              onPointerCancel={gestures.up}
              onDblClick={(event) => (isZoomed() ? move(FIT) : zoomBy(2.5, fromMiddle(event)))}
              on:wheel={{
                passive: true,
                handleEvent: (event) => zoomBy(Math.exp(-event.deltaY / 300), fromMiddle(event)),
              }}
            >
              <Show when={!isBroken()} fallback={<p>{t('chat.image.unavailable')}</p>}>
                <Show
                  when={!isVector()}
                  fallback={
                    <VectorPicture
                      class="tevu-lightbox-vector"
                      address={shown()?.previewUrl ?? ''}
                      description={shown()?.name ?? ''}
                    />
                  }
                >
                  <img
                    ref={picture}
                    class="tevu-lightbox-image"
                    src={shown()?.previewUrl ?? ''}
                    alt={shown()?.name}
                    draggable={false}
                    referrerpolicy="no-referrer"
                    style={{ scale: camera().scale, translate: `${camera().x}px ${camera().y}px` }}
                    onLoad={loaded}
                    onError={() => setBroken(true)}
                  />
                </Show>
              </Show>
            </div>
          </LightboxMenu>
          <IconButton class="tevu-lightbox-close" label={t('common.close')} data-sound-close="" onClick={() => void close()}>
            <XIcon />
          </IconButton>
          <ZoomControls
            zoom={zoom()}
            onZoomOut={() => zoomBy(1 / zoomStep)}
            onFit={() => move(FIT)}
            onZoomIn={() => zoomBy(zoomStep)}
          />
          <Show when={images().length > 1}>
            <IconButton class="tevu-lightbox-previous" label={t('chat.image.lightbox.previous')} onClick={() => step(-1)}>
              <ChevronLeftIcon />
            </IconButton>
            <IconButton class="tevu-lightbox-next" label={t('chat.image.lightbox.next')} onClick={() => step(1)}>
              <ChevronRightIcon />
            </IconButton>
            <ul class="tevu-lightbox-strip" aria-label={t('chat.image.lightbox.strip')}>
              <Index each={images()}>
                {(image, place) => (
                  <li>
                    <button
                      type="button"
                      aria-label={t('chat.image.preview', { name: image().name })}
                      aria-current={place === index() ? 'true' : undefined}
                      data-sound-navigate=""
                      onClick={() => go(place, place > index() ? 1 : -1)}
                    >
                      <img src={image().previewUrl ?? ''} alt="" referrerpolicy="no-referrer" />
                    </button>
                  </li>
                )}
              </Index>
            </ul>
          </Show>
        </KobalteDialog.Content>
      </KobalteDialog.Portal>
    </KobalteDialog>
  );
};
