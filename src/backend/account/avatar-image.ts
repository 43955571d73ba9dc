import { oneOf, type Predicate } from '@tevu/contracts/decoder-kit';
import { AVATAR_IMAGE_LIMITS } from '@tevu/contracts/input-limits';

export const AVATAR_MIME_TYPES = ['image/png', 'image/jpeg', 'image/webp'] as const;
export type AvatarMimeType = (typeof AVATAR_MIME_TYPES)[number];
export const isAvatarMimeType: Predicate<AvatarMimeType> = oneOf(AVATAR_MIME_TYPES).is;

export interface AvatarImage {
  readonly mimeType: AvatarMimeType;
  readonly bytes: Uint8Array;
}

const PNG = [137, 80, 78, 71, 13, 10, 26, 10];
const JPEG = [255, 216, 255];
const RIFF = [82, 73, 70, 70];
const WEBP = [87, 69, 66, 80];

const holds = (bytes: Uint8Array, signature: readonly number[], offset = 0): boolean =>
  signature.every((byte, index) => bytes[offset + index] === byte);

const SIGNATURES: Readonly<Record<AvatarMimeType, (bytes: Uint8Array) => boolean>> = {
  'image/png': (bytes) => holds(bytes, PNG),
  'image/jpeg': (bytes) => holds(bytes, JPEG),
  'image/webp': (bytes) => holds(bytes, RIFF) && holds(bytes, WEBP, 8),
};

/** Whether the bytes are a picture of the type that they claim, small enough to be stored. */
export const isValidAvatarImage = (mimeType: unknown, bytes: Uint8Array): boolean =>
  isAvatarMimeType(mimeType) && bytes.length <= AVATAR_IMAGE_LIMITS.storedBytes && SIGNATURES[mimeType](bytes);
