import { Button } from '../../../button.tsx';
import { cx } from '../../../cx.ts';
import { MinusIcon, PlusIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { useText } from '../../../text.tsx';
import './zoom-controls.css';

interface ZoomControlsProps {
  /** 1 is the size of the picture itself. */
  readonly zoom: number;
  readonly onZoomOut: () => void;
  readonly onFit: () => void;
  readonly onZoomIn: () => void;
  readonly class?: string | undefined;
}

/** Smaller, fitted to the window, larger. */
export const ZoomControls = (props: ZoomControlsProps) => {
  const { t, format } = useText();
  const level = () => format.percent(props.zoom, { maximumFractionDigits: 0 });
  const fit = () => t('chat.preview.zoomFit', { zoom: format.number(Math.round(props.zoom * 100)) });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set is for the fields of a form
    <div class={cx('tevu-zoom-controls', props.class)} role="group" aria-label={t('chat.preview.zoomLabel')}>
      <IconButton size="icon-sm" label={t('chat.preview.zoomOut')} onClick={() => props.onZoomOut()}>
        <MinusIcon />
      </IconButton>
      <Button variant="ghost" size="sm" aria-label={fit()} title={fit()} onClick={() => props.onFit()}>
        {level()}
      </Button>
      <IconButton size="icon-sm" label={t('chat.preview.zoomIn')} onClick={() => props.onZoomIn()}>
        <PlusIcon />
      </IconButton>
    </div>
  );
};
