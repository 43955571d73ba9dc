/** How a picture stands on its stage: its size beside the fitted one, and how far it was moved. */
export interface Camera {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export const FIT: Camera = { scale: 1, x: 0, y: 0 };

const clamp = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);

/** As large as the picture has pixels for, and at least four times the fitted size. */
export const mostScale = (laidOut: Size, naturalWidth: number): number => Math.max(4, (naturalWidth / (laidOut.width || 1)) * 2);

/** The camera within its bounds: no edge of the picture comes further than the middle of an empty stage. */
export const settled = (camera: Camera, laidOut: Size, stage: Size, most: number): Camera => {
  const scale = clamp(camera.scale, 1, most);
  const room = (picture: number, available: number) => Math.max(0, (picture * scale - available) / 2);
  const [roomX, roomY] = [room(laidOut.width, stage.width), room(laidOut.height, stage.height)];
  return { scale, x: clamp(camera.x, -roomX, roomX), y: clamp(camera.y, -roomY, roomY) };
};

/** The camera with another scale, while the point of the stage (from its middle) keeps what lies under it. */
export const zoomedAt = (camera: Camera, scale: number, point: { readonly x: number; readonly y: number }): Camera => {
  const factor = scale / camera.scale;
  return { scale, x: point.x - (point.x - camera.x) * factor, y: point.y - (point.y - camera.y) * factor };
};

/** The motion in which a picture grows out of its thumbnail, without ever being stretched. */
export const zoomKeyframes = (from: DOMRect, to: DOMRect, radius: number, ownRadius: number): Keyframe[] => {
  const scale = Math.max(from.width / to.width, from.height / to.height);
  const x = from.left + from.width / 2 - (to.left + to.width / 2);
  const y = from.top + from.height / 2 - (to.top + to.height / 2);
  const inset = (picture: number, thumbnail: number) => Math.max(0, (picture - thumbnail / scale) / 2);
  const [insetY, insetX] = [inset(to.height, from.height), inset(to.width, from.width)];
  return [
    {
      transform: `translate(${x}px, ${y}px) scale(${scale})`,
      clipPath: `inset(${insetY}px ${insetX}px round ${radius / scale}px)`,
    },
    { transform: 'none', clipPath: `inset(0px 0px round ${ownRadius}px)` },
  ];
};
