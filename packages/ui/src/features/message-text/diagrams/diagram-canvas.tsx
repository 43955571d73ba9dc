import { createSignal } from 'solid-js';
import { ZoomControls } from '../lightbox/zoom-controls.tsx';
import './diagram-canvas.css';

interface DiagramCanvasProps {
  readonly picture: string;
  readonly width: number;
  readonly height: number;
  readonly title: string;
}

const mostZoom = 8;
const step = 1.25;

/** A diagram that fills its place, to be moved by scrolling and made larger. */
export const DiagramCanvas = (props: DiagramCanvasProps) => {
  const [zoom, setZoom] = createSignal<number>();
  let stage: HTMLElement | undefined;
  const fitting = () => {
    if (!stage) return 1;
    const { clientWidth, clientHeight } = stage;
    return Math.min((clientWidth - 32) / props.width, (clientHeight - 32) / props.height, 2);
  };
  const change = (factor: number) => setZoom(Math.min(Math.max((zoom() ?? fitting()) * factor, 0.1), mostZoom));
  const wheel = (event: WheelEvent) => {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    change(Math.exp(-event.deltaY / 200));
  };
  return (
    <div class="tevu-diagram-canvas">
      <section ref={stage} class="tevu-diagram-stage" aria-label={props.title} on:wheel={{ passive: false, handleEvent: wheel }}>
        <img
          src={props.picture}
          alt={props.title}
          data-fit={zoom() === undefined ? '' : undefined}
          style={{ width: zoom() === undefined ? undefined : `${props.width * (zoom() ?? 1)}px` }}
        />
      </section>
      <ZoomControls
        zoom={zoom() ?? 1}
        onZoomOut={() => change(1 / step)}
        onFit={() => setZoom(undefined)}
        onZoomIn={() => change(step)}
      />
    </div>
  );
};
