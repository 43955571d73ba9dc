/** Which files can become a photo of an agent, and why others cannot. */
import { AVATAR_IMAGE_LIMITS } from '@tevu/contracts/input-limits';
import type { MessageKey } from '@tevu/i18n/messages/en/index';

const TYPES = {
  'image/png': 'image',
  'image/jpeg': 'image',
  'image/webp': 'image',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/heif': 'heic',
} as const;
type SourceType = keyof typeof TYPES;
export const AVATAR_SOURCE_TYPES = Object.keys(TYPES).join(',');

const EXTENSIONS: Readonly<Record<string, SourceType>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  heic: 'image/heic',
  heif: 'image/heif',
};

const FAILURES = {
  type: 'app.avatar.type',
  size: 'app.avatar.size',
  heicFailed: 'app.avatar.heicFailed',
  tooLarge: 'app.avatar.tooLarge',
  unavailable: 'app.avatar.processingUnavailable',
  processFailed: 'app.avatar.processFailed',
} as const satisfies Record<string, MessageKey>;
export type AvatarFailure = keyof typeof FAILURES;
export const failureText = (code: AvatarFailure): MessageKey => FAILURES[code];

export class AvatarFileError extends Error {
  readonly code: AvatarFailure;
  constructor(code: AvatarFailure) {
    super(`The photo failed: ${code}`);
    this.code = code;
  }
}

/** A dropped file may come without a type: then its name tells. */
const typeOf = ({ name, type }: Pick<File, 'name' | 'type'>): string =>
  type || (EXTENSIONS[name.slice(name.lastIndexOf('.') + 1).toLowerCase()] ?? '');

export const avatarSourceKind = (
  file: Pick<File, 'name' | 'type' | 'size'>,
): { type: SourceType; kind: 'image' | 'gif' | 'heic' } => {
  const type = typeOf(file);
  if (!Object.hasOwn(TYPES, type)) throw new AvatarFileError('type');
  if (file.size > AVATAR_IMAGE_LIMITS.sourceBytes) throw new AvatarFileError('size');
  return { type: type as SourceType, kind: TYPES[type as SourceType] };
};
