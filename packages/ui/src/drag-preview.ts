import './drag-preview.css';

export interface DragPreviewStart {
  /** What the preview stays inside of, such as the list. */
  readonly bounds: Element;
  readonly className?: string;
  /** The press or the native drag that begins. A native drag shows no picture of its own then. */
  readonly event: { readonly clientX: number; readonly clientY: number; readonly dataTransfer?: DataTransfer | null };
  readonly source: HTMLElement;
  /** Draws something else than a copy of the source. */
  readonly createPreview?: (source: HTMLElement) => HTMLElement;
  readonly previewSize?: { readonly width: number; readonly height: number };
  /** Whether it follows the pointer sideways too. */
  readonly horizontal?: boolean;
}

/** Made with the first page that has one: a picture must have loaded before a drag begins. */
const nothing = typeof Image === 'undefined' ? null : new Image();
if (nothing) nothing.src = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

const copyOf = (source: HTMLElement): HTMLElement => {
  const copy = source.cloneNode(true) as HTMLElement;
  for (const element of [copy, ...copy.querySelectorAll(':not(svg *)')]) element.removeAttribute('id');
  return copy;
};

/** A preview that follows a dragged row inside its list. One at a time. */
export const createVerticalDragPreview = () => {
  let preview: HTMLElement | undefined;
  let place = (_y: number, _x: number) => {};

  const stop = (): void => {
    preview?.remove();
    preview = undefined;
  };

  return {
    start({ bounds, className, event, source, createPreview = copyOf, previewSize, horizontal }: DragPreviewStart): void {
      stop();
      if (nothing) event.dataTransfer?.setDragImage(nothing, 0, 0);
      const from = source.getBoundingClientRect();
      const { width, height } = previewSize ?? from;
      // A preview of another size is held at the same part of itself.
      const grabX = ((event.clientX - from.left) / from.width) * width;
      const grabY = ((event.clientY - from.top) / from.height) * height;
      const frame = document.createElement('div');
      frame.className = `tevu-drag-preview ${className ?? ''}`.trim();
      frame.inert = true;
      frame.ariaHidden = 'true';
      frame.style.width = `${width}px`;
      frame.style.height = `${height}px`;
      frame.append(createPreview(source));
      document.body.append(frame);
      preview = frame;
      place = (y, x) => {
        const area = bounds.getBoundingClientRect();
        const within = (value: number, start: number, end: number) => Math.max(start, Math.min(value, end));
        const top = within(y - grabY, area.top, area.bottom - height);
        const left = horizontal ? within(x - grabX, area.left, area.right - width) : from.left;
        frame.style.translate = `${left}px ${top}px`;
      };
      place(event.clientY, event.clientX);
    },
    /** The pointer's place, downwards first. */
    move(y: number, x = 0): void {
      if (preview) place(y, x);
    },
    stop,
  };
};
