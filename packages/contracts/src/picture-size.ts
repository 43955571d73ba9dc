/** How large a picture becomes when it is drawn: a file of a few kilobytes can ask for gigabytes of memory. */

export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/** More than the largest cameras take. Each of them costs four bytes. */
export const MOST_PICTURE_PIXELS = 128_000_000;

const textAt = (bytes: Uint8Array, start: number, length: number): string =>
  String.fromCharCode(...bytes.subarray(start, start + length));

/** The first frame that describes the picture; the segments before it hold anything else. */
const jpegSize = (view: DataView): PictureSize | null => {
  for (let place = 2; place + 9 <= view.byteLength; ) {
    if (view.getUint8(place) !== 0xff) return null;
    const marker = view.getUint8(place + 1);
    if (marker === 0xff) {
      place += 1;
      continue;
    }
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return { width: view.getUint16(place + 7), height: view.getUint16(place + 5) };
    place += 2 + view.getUint16(place + 2);
  }
  return null;
};

const webpSize = (bytes: Uint8Array, view: DataView): PictureSize | null => {
  const threeBytes = (place: number) => view.getUint16(place, true) + view.getUint8(place + 2) * 65_536;
  switch (textAt(bytes, 12, 4)) {
    case 'VP8X':
      return { width: threeBytes(24) + 1, height: threeBytes(27) + 1 };
    case 'VP8L': {
      const bits = view.getUint32(21, true);
      return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
    }
    case 'VP8 ':
      return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
    default:
      return null;
  }
};

/** The largest of the pictures in the file, which may be tiles and previews of each other. */
const avifSize = (bytes: Uint8Array, view: DataView): PictureSize | null => {
  let largest: PictureSize | null = null;
  for (let place = bytes.indexOf(0x69); place >= 0 && place + 16 <= bytes.length; place = bytes.indexOf(0x69, place + 1)) {
    if (textAt(bytes, place, 4) !== 'ispe') continue;
    const size = { width: view.getUint32(place + 8), height: view.getUint32(place + 12) };
    if (!largest || size.width * size.height > largest.width * largest.height) largest = size;
  }
  return largest;
};

/** From the bytes alone, whatever the name or type of the file says. Null for anything but PNG, JPEG, GIF, WebP and AVIF. */
export const pictureSize = (bytes: Uint8Array): PictureSize | null => {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (textAt(bytes, 1, 3) === 'PNG') return { width: view.getUint32(16), height: view.getUint32(20) };
    if (textAt(bytes, 0, 4) === 'GIF8') return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
    if (view.getUint16(0) === 0xffd8) return jpegSize(view);
    if (textAt(bytes, 0, 4) === 'RIFF' && textAt(bytes, 8, 4) === 'WEBP') return webpSize(bytes, view);
    if (textAt(bytes, 4, 4) === 'ftyp') return avifSize(bytes, view);
    return null;
  } catch {
    // The file ends too early.
    return null;
  }
};

export const isDrawable = (size: PictureSize | null): boolean => size !== null && size.width * size.height <= MOST_PICTURE_PIXELS;
