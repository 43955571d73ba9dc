/** The part of a photo that becomes a face. The circle of the crop dialog and the picture that is stored follow the same rules. */
export interface AvatarCrop {
  /** 1 to 3. At 1 the short side of the photo fills the circle. */
  readonly zoom: number;
  /** From the middle of the circle to that of the photo, in diameters of the circle. */
  readonly x: number;
  readonly y: number;
  /** Quarter turns to the left. */
  readonly turns: number;
}
export const INITIAL_CROP: AvatarCrop = { zoom: 1, x: 0, y: 0, turns: 0 };

export interface Size {
  readonly width: number;
  readonly height: number;
}

const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));
export const turnedSize = ({ width, height }: Size, turns: number): Size =>
  turns % 2 === 0 ? { width, height } : { width: height, height: width };

/** The circle never shows an empty edge. */
export const clampAvatarCrop = (crop: AvatarCrop, photo: Size): AvatarCrop => {
  const zoom = within(crop.zoom, 1, 3);
  const { width, height } = turnedSize(photo, crop.turns);
  const short = Math.min(width, height);
  const reach = (side: number): number => Math.max(0, ((side / short) * zoom - 1) / 2);
  return {
    zoom,
    x: within(crop.x, -reach(width), reach(width)),
    y: within(crop.y, -reach(height), reach(height)),
    turns: crop.turns,
  };
};

/** What lies under `anchor` stays there. The anchor is measured like the crop, from the middle of the circle. */
export const zoomedCrop = (crop: AvatarCrop, zoom: number, anchor: { x: number; y: number }, photo: Size): AvatarCrop => {
  const wanted = within(zoom, 1, 3);
  const ratio = wanted / crop.zoom;
  return clampAvatarCrop(
    { ...crop, zoom: wanted, x: anchor.x - (anchor.x - crop.x) * ratio, y: anchor.y - (anchor.y - crop.y) * ratio },
    photo,
  );
};

/** In pixels of the turned photo. */
export const cropSquare = ({ zoom, x, y, turns }: AvatarCrop, photo: Size): { side: number; x: number; y: number } => {
  const { width, height } = turnedSize(photo, turns);
  const side = Math.min(width, height) / zoom;
  return { side, x: width / 2 - x * side, y: height / 2 - y * side };
};
