/** People on the social service: what friends see of a person, and what the signed-in account sees of itself. */
import { cutText } from './clip-text.ts';
import {
  anyText,
  boolean,
  bytes,
  count,
  type Decoder,
  decoder,
  fieldDecoder,
  list,
  nullable,
  oneOf,
  optional,
  prepared,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';
import { isBoolean, isDynamicRecord } from './runtime-values.ts';

const photo = record({ rev: count, animated: boolean });
/** Names one revision of a picture, whose bytes are fetched apart. */
export interface SocialPhotoRef extends TypeOf<typeof photo> {}
/** Absent where an older service keeps the picture in `avatar`; null where there is none. */
export const socialPhotoRef: Rule<SocialPhotoRef | null> = nullable<SocialPhotoRef>(photo);

const BIO_CHARACTERS = 320;
const bio = where(anyText, (value) => value.length <= 2 * BIO_CHARACTERS && [...value].length <= BIO_CHARACTERS);

const profile = record({
  accountId: anyText,
  /** What people write after an at sign. */
  nick: anyText,
  displayName: anyText,
  avatar: nullable(anyText),
  photo: spare(socialPhotoRef, 'photo of a profile'),
  bio: spare(bio, 'text of a profile'),
  /** Takes work requests, and takes replies to messages of this person's agents as such. */
  workRequests: spare(boolean, 'work requests of a profile'),
  agentWorkReplies: spare(boolean, 'agent replies of a profile'),
});
export interface SocialProfile extends TypeOf<typeof profile> {}
export const socialProfile: Rule<SocialProfile> = profile;
export const decodeSocialProfile: Decoder<SocialProfile> = fieldDecoder<SocialProfile>(profile, 'Invalid profile.');

const me = record({
  accountId: anyText,
  email: nullable(anyText),
  suggestedName: nullable(anyText),
  suggestedAvatar: nullable(anyText),
  /** Null until the person has made one. */
  profile: nullable(socialProfile),
  /** Friends may see the model of the person's active agent. */
  shareModel: boolean,
  nickChangeAvailableAt: spare(time, 'time of the next nick change'),
});
export interface SocialMe extends TypeOf<typeof me> {}
const withSharing = (value: unknown): unknown =>
  isDynamicRecord(value) && !isBoolean(value.shareModel) ? { ...value, shareModel: true } : value;
export const socialMe: Rule<SocialMe> = prepared<SocialMe>(me, withSharing);
export const decodeSocialMe: Decoder<SocialMe> = decoder(socialMe, 'Invalid social account.');

const sharedModel = record({ shareModel: boolean, model: nullable(anyText) });
export interface SocialSharedModel extends TypeOf<typeof sharedModel> {}
const readSharedModel = fieldDecoder<SocialSharedModel>(sharedModel, 'Invalid shared model.');
export const decodeSocialSharedModel: Decoder<SocialSharedModel> = (value) => {
  const { shareModel, model } = readSharedModel(value);
  return { shareModel, model: shareModel && model?.trim() ? model : null };
};

const profileInput = record({
  nick: text(40),
  displayName: text(80),
  avatar: optional(nullable(anyText)),
  bio: optional(nullable(bio)),
});
export interface SocialProfileInput extends TypeOf<typeof profileInput> {}
export const decodeSocialProfileInput: Decoder<SocialProfileInput> = fieldDecoder<SocialProfileInput>(
  profileInput,
  'Invalid profile input.',
);

const nickAvailability = record({ available: boolean, suggestions: list(text(20), 8) });
export interface SocialNickAvailability extends TypeOf<typeof nickAvailability> {}
export const decodeSocialNickAvailability: Decoder<SocialNickAvailability> = fieldDecoder<SocialNickAvailability>(
  nickAvailability,
  'Invalid nick availability.',
);

const photoRequest = record({
  kind: oneOf(['group', 'profile']),
  id: text(80),
  rev: count,
  /** The picture that does not move. */
  still: boolean,
});
export interface SocialPhotoRequest extends TypeOf<typeof photoRequest> {}
export const decodeSocialPhotoGetInput: Decoder<SocialPhotoRequest> = fieldDecoder<SocialPhotoRequest>(
  photoRequest,
  'Invalid photo.',
);

export const SOCIAL_STILL_MIMES = ['image/jpeg', 'image/png', 'image/webp'] as const;
export const SOCIAL_STILL_MAX_BYTES = 131_072;
const still = record({
  mimeType: oneOf(SOCIAL_STILL_MIMES),
  bytes: where(bytes, (value) => value.byteLength <= SOCIAL_STILL_MAX_BYTES),
});
export interface SocialStill extends TypeOf<typeof still> {}
const readStill = fieldDecoder<SocialStill>(still, 'Invalid still.');
/** The first frame that goes with a moving picture. */
export const decodeStillBytes: Decoder<SocialStill | null> = (value) => (value === null ? null : readStill(value));

/** Whether the text mentions the handle: at sign, then exactly the nick, whatever its letter case. */
export const hasSocialNickMention = (message: string, nick: string | null | undefined): boolean => {
  const wanted = nick?.trim().replace(/^@/, '').toLowerCase();
  if (!wanted) return false;
  const mentions = message.matchAll(/(?<![\p{L}\p{M}\p{N}_@/])@([A-Za-z0-9_]{3,20})(?![\p{L}\p{M}\p{N}_@])/gu);
  return [...mentions].some(([, handle]) => handle?.toLowerCase() === wanted);
};

const oneLine = (words: string): string => words.trim().replace(/\s+/gu, ' ');
/** How friends see the model of an agent: with the provider's name before it, unless it begins with that anyway. */
export const socialModelLabel = (family: string, model: string): string | null => {
  const [maker, name] = [oneLine(family), oneLine(model)];
  // biome-ignore lint/suspicious/noControlCharactersInRegex: such a name was not written by a person
  if (name === '' || /[\u0000-\u001f]/.test(`${maker} ${name}`)) return null;
  const isNamed = name.toLowerCase().startsWith(maker.toLowerCase());
  return cutText(isNamed ? name : `${maker} ${name}`, 80).trim() || null;
};
