import { type Camera, zoomedAt } from './camera.ts';

interface Point {
  readonly x: number;
  readonly y: number;
}

interface GestureOptions {
  readonly camera: () => Camera;
  readonly move: (camera: Camera) => void;
  /** The middle of the stage in the window. */
  readonly middle: () => Point;
  readonly step: (direction: 1 | -1) => void;
}

const swipeDistance = 48;
const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
const between = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/** One finger or the mouse moves a large picture, two fingers make it larger, and a finger on a fitted one turns the page. */
export const createGestures = ({ camera, move, middle, step }: GestureOptions) => {
  const pointers = new Map<number, Point>();
  let start: { readonly camera: Camera; readonly point: Point; readonly distance: number } | undefined;
  let swipe: Point | undefined;
  let hasSwiped = false;
  let hasMoved = false;

  const begin = (): void => {
    const [first, second] = [...pointers.values()];
    if (first && second) start = { camera: camera(), point: between(first, second), distance: distance(first, second) };
    else start = first && camera().scale > 1 ? { camera: camera(), point: first, distance: 0 } : undefined;
  };

  return {
    isActive: () => start !== undefined,
    down(event: PointerEvent): void {
      const point = { x: event.clientX, y: event.clientY };
      pointers.set(event.pointerId, point);
      hasSwiped = false;
      hasMoved = false;
      swipe = event.pointerType !== 'mouse' && camera().scale === 1 && pointers.size === 1 ? point : undefined;
      begin();
    },
    moved(event: PointerEvent): void {
      if (!pointers.has(event.pointerId)) return;
      pointers.set(event.pointerId, { x: event.clientX, y: event.clientY });
      const [first, second] = [...pointers.values()];
      if (!start || !first) return;
      hasMoved = true;
      const point = second ? between(first, second) : first;
      const panned = {
        ...start.camera,
        x: start.camera.x + point.x - start.point.x,
        y: start.camera.y + point.y - start.point.y,
      };
      const origin = middle();
      const scale = second ? (start.camera.scale * distance(first, second)) / (start.distance || 1) : panned.scale;
      move(zoomedAt(panned, scale, { x: point.x - origin.x, y: point.y - origin.y }));
    },
    up(event: PointerEvent): void {
      pointers.delete(event.pointerId);
      const [x, y] = swipe ? [event.clientX - swipe.x, event.clientY - swipe.y] : [0, 0];
      if (event.type === 'pointerup' && Math.abs(x) >= swipeDistance && Math.abs(x) >= Math.abs(y)) {
        hasSwiped = true;
        step(x < 0 ? 1 : -1);
      }
      swipe = undefined;
      begin();
    },
    /** Whether the click that follows a gesture belongs to it. */
    takesClick(): boolean {
      const taken = hasSwiped || hasMoved;
      hasSwiped = false;
      hasMoved = false;
      return taken;
    },
  };
};
