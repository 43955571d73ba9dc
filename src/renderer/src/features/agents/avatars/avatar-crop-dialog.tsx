import { Badge } from '@tevu/ui/badge.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { RotateCcwIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { SliderField } from '@tevu/ui/slider.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, onCleanup, Show } from 'solid-js';
import './avatar-crop-dialog.css';
import { type AvatarCrop, clampAvatarCrop, INITIAL_CROP, turnedSize, zoomedCrop } from './avatar-crop.ts';
import { AVATAR_SOURCE_TYPES } from './avatar-files.ts';
import { type AvatarSource, avatarFailureText, loadAvatarSource, normalizeAvatar } from './normalize-avatar.ts';
import type { AvatarImage, RenderedAvatar } from './render-avatar.ts';

const KEY_STEP = 0.02;
const ZOOM_STEP = 0.1;
const WHEEL_ZOOM_RATE = 0.002;
const PINCH_ZOOM_RATE = 0.01;
/** Shorter waits show nothing. */
const LOADING_DELAY_MS = 200;

interface AvatarCropDialogProps {
  /** Null: closed. */
  readonly source: AvatarSource | null;
  readonly kind?: 'agent' | 'group' | undefined;
  /** A small picture alone, instead of the one to store with its preview. */
  readonly output?: 'stored' | 'thumbnail' | undefined;
  readonly onClose: () => void;
  /** Stores the picture. The dialog closes by itself, and stays when this fails. */
  readonly onApply: (image: RenderedAvatar, preview: AvatarImage | null) => Promise<unknown>;
}

const CropBody = (props: AvatarCropDialogProps & { readonly first: AvatarSource }) => {
  const { t, format } = useText();
  const [source, setSource] = createSignal(props.first);
  const [crop, setCrop] = createSignal(INITIAL_CROP);
  const [error, setError] = createSignal<string | null>(null);
  const [isBusy, setBusy] = createSignal(false);
  const [isLoading, setLoading] = createSignal(false);
  const [diameter, setDiameter] = createSignal(0);
  const [isDragging, setDragging] = createSignal(false);
  /** What a failed save had made: the next try only saves. */
  const [kept, setKept] = createSignal<{ image: RenderedAvatar; preview: AvatarImage | null } | null>(null);
  let circle!: HTMLDivElement;
  let chooser!: HTMLInputElement;

  let loadingTimer: number | undefined;
  const loading = (isOn: boolean): void => {
    clearTimeout(loadingTimer);
    if (isOn) loadingTimer = window.setTimeout(() => setLoading(true), LOADING_DELAY_MS);
    else setLoading(false);
  };
  onCleanup(() => clearTimeout(loadingTimer));

  const change = (next: AvatarCrop): void => {
    if (isBusy()) return;
    setCrop(clampAvatarCrop(next, source()));
    setKept(null);
  };
  const zoomAround = (zoom: number, point?: { clientX: number; clientY: number }): void => {
    const { left, top } = circle.getBoundingClientRect();
    const size = diameter();
    const anchor =
      point && size > 0
        ? { x: (point.clientX - left - size / 2) / size, y: (point.clientY - top - size / 2) / size }
        : { x: 0, y: 0 };
    change(zoomedCrop(crop(), zoom, anchor, source()));
  };

  const drag = (press: PointerEvent & { currentTarget: HTMLElement }): void => {
    if (press.button !== 0 || isBusy()) return;
    const stage: HTMLElement = press.currentTarget;
    stage.setPointerCapture(press.pointerId);
    setDragging(true);
    let last: { readonly clientX: number; readonly clientY: number } = press;
    const end = new AbortController();
    const stop = ({ pointerId }: PointerEvent): void => {
      if (pointerId !== press.pointerId) return;
      end.abort();
      setDragging(false);
    };
    stage.addEventListener(
      'pointermove',
      (move) => {
        if (move.pointerId !== press.pointerId || diameter() === 0) return;
        const { x, y } = crop();
        const [right, down] = [move.clientX - last.clientX, move.clientY - last.clientY];
        last = move;
        change({ ...crop(), x: x + right / diameter(), y: y + down / diameter() });
      },
      { signal: end.signal },
    );
    stage.addEventListener('pointerup', stop, { signal: end.signal });
    stage.addEventListener('pointercancel', stop, { signal: end.signal });
  };
  const followWheel = (event: WheelEvent): void => {
    event.preventDefault();
    if (!isBusy()) zoomAround(crop().zoom * Math.exp(-event.deltaY * (event.ctrlKey ? PINCH_ZOOM_RATE : WHEEL_ZOOM_RATE)), event);
  };
  const actionOf = ({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): (() => void) | undefined => {
    const step = KEY_STEP * (shiftKey ? 10 : 1);
    const isZoomKey = ctrlKey || metaKey || key === '+' || key === '-';
    const { x, y, zoom, turns } = crop();
    if (isZoomKey && (key === '+' || key === '=')) return () => zoomAround(zoom + ZOOM_STEP);
    if (isZoomKey && (key === '-' || key === '_')) return () => zoomAround(zoom - ZOOM_STEP);
    if (key === '0' && !ctrlKey && !metaKey) return () => change({ ...INITIAL_CROP, turns });
    const moves: Record<string, () => void> = {
      Enter: () => void apply(),
      ArrowLeft: () => change({ ...crop(), x: x - step }),
      ArrowRight: () => change({ ...crop(), x: x + step }),
      ArrowUp: () => change({ ...crop(), y: y - step }),
      ArrowDown: () => change({ ...crop(), y: y + step }),
    };
    return moves[key];
  };
  const followKeys = (event: KeyboardEvent): void => {
    const action = isBusy() ? undefined : actionOf(event);
    if (!action) return;
    event.preventDefault();
    action();
  };

  const chooseOther = async (file: File | undefined): Promise<void> => {
    chooser.value = '';
    if (!file || isBusy()) return;
    setError(null);
    loading(true);
    try {
      const next = await loadAvatarSource(file);
      setKept(null);
      setSource(next);
      setCrop(INITIAL_CROP);
    } catch (failure) {
      setError(avatarFailureText(failure, t('app.avatar.processFailed')));
    }
    loading(false);
  };
  const apply = async (): Promise<void> => {
    if (isBusy()) return;
    setBusy(true);
    setError(null);
    try {
      let made = kept();
      if (made === null) {
        loading(true);
        const { file } = source();
        const isThumbnail = props.output === 'thumbnail';
        const image = await normalizeAvatar(file, crop(), { thumbnail: isThumbnail });
        made = { image, preview: isThumbnail ? null : (await normalizeAvatar(file, crop(), { thumbnail: true })).image };
        setKept(made);
        loading(false);
      }
      await props.onApply(made.image, made.preview);
      props.onClose();
    } catch (failure) {
      setError(avatarFailureText(failure, t('app.avatar.saveOffline')));
    }
    loading(false);
    setBusy(false);
  };

  /** The photo under the circle, in diameters. */
  const look = () => {
    const { zoom, x, y, turns } = crop();
    const { width, height } = source();
    const turned = turnedSize(source(), turns);
    const scale = zoom / Math.min(turned.width, turned.height);
    return {
      width: `${width * scale * 100}%`,
      height: `${height * scale * 100}%`,
      left: `${(0.5 + x) * 100}%`,
      top: `${(0.5 + y) * 100}%`,
      transform: `translate(-50%, -50%) rotate(${-90 * turns}deg)`,
    };
  };
  const title = (): string => t(props.kind === 'group' ? 'avatar.crop.titleGroup' : 'avatar.crop.title');

  return (
    <>
      <Dialog.Title class="avatar-crop-title">
        {title()}
        <Show when={source().animated && props.output !== 'thumbnail'}>
          <Badge>{t('avatar.crop.gif')}</Badge>
        </Show>
      </Dialog.Title>
      {/* biome-ignore lint/a11y/useSemanticElements: no element is an area in which a photo is moved */}
      <div
        class="avatar-crop-stage"
        role="group"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys move the photo
        tabIndex={0}
        aria-roledescription={t('avatar.crop.area')}
        aria-label={title()}
        data-dragging={isDragging() ? '' : undefined}
        ref={(stage) => stage.addEventListener('wheel', followWheel, { passive: false })}
        onPointerDown={drag}
        onKeyDown={followKeys}
      >
        <div
          ref={(element) => {
            circle = element;
            const observer = new ResizeObserver(() => setDiameter(element.clientWidth));
            observer.observe(element);
            onCleanup(() => observer.disconnect());
          }}
          class="avatar-crop-circle"
        >
          <img src={source().url} alt="" draggable={false} style={look()} />
        </div>
        <Show when={isLoading()}>
          <div class="avatar-crop-loading" role="status" aria-label={t('avatar.crop.loading')}>
            <Spinner />
          </div>
        </Show>
      </div>
      <div class="avatar-crop-controls">
        <SliderField
          label={t('avatar.crop.zoom')}
          value={crop().zoom}
          minValue={1}
          maxValue={3}
          step={0.01}
          disabled={isBusy()}
          formatValue={(zoom) => format.number(zoom, { style: 'percent' })}
          onChange={(zoom) => zoomAround(zoom)}
        />
        <IconButton
          label={t('avatar.crop.turn')}
          disabled={isBusy()}
          onClick={() => change({ ...crop(), x: crop().y, y: -crop().x, turns: (crop().turns + 1) % 4 })}
        >
          <RotateCcwIcon />
        </IconButton>
      </div>
      <div role="alert" class="avatar-crop-error">
        {error()}
      </div>
      <Dialog.Actions>
        <input
          ref={chooser}
          type="file"
          hidden
          accept={AVATAR_SOURCE_TYPES}
          onChange={({ currentTarget }) => void chooseOther(currentTarget.files?.[0])}
        />
        <Button variant="ghost" class="avatar-crop-other" disabled={isBusy()} onClick={() => chooser.click()}>
          {t('avatar.crop.chooseOther')}
        </Button>
        <Button variant="secondary" disabled={isBusy()} onClick={() => props.onClose()}>
          {t('common.cancel')}
        </Button>
        <Button loading={isBusy()} loadingLabel={t('avatar.crop.saving')} onClick={() => void apply()}>
          {t(error() !== null && kept() !== null ? 'avatar.crop.retry' : 'avatar.crop.apply')}
        </Button>
      </Dialog.Actions>
    </>
  );
};

/** Shows a photo under a round window. The person moves, zooms and turns it. */
export const AvatarCropDialog = (props: AvatarCropDialogProps) => (
  <Dialog open={props.source !== null} onOpenChange={(open) => open || props.onClose()}>
    <Dialog.Content as="section" size="sm" class="avatar-crop-dialog">
      <Show when={props.source} keyed>
        {(first) => <CropBody {...props} first={first} />}
      </Show>
    </Dialog.Content>
  </Dialog>
);
