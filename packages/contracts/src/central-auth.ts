/** The person's account: signed in at the account service, or kept on this computer alone. */
import {
  anyText,
  bytes,
  type Decoder,
  decoder,
  fieldDecoder,
  literal,
  nullable,
  number,
  oneOf,
  optional,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { AVATAR_IMAGE_LIMITS, INPUT_LIMITS } from './input-limits.ts';

/**
 * `name` and `avatarUrl` may be null, so whatever shows an account needs something to fall back
 * on, such as the email.
 */
const user = record({
  id: anyText,
  email: anyText,
  name: nullable(anyText),
  avatarUrl: nullable(anyText),
  /** An account of this computer that no service knows. */
  localOnly: spare(literal(true), 'local account mark'),
});
export interface CentralAuthUser extends TypeOf<typeof user> {}
export const decodeCentralAuthUser: Decoder<CentralAuthUser> = fieldDecoder<CentralAuthUser>(user, 'Invalid account user.');

/**
 * `retryAfterSeconds` is a span in seconds, unlike the times of the `code_sent` state, which are
 * in milliseconds. Programs should branch on `code`, not on `message`.
 */
const issue = record({
  retryAfterSeconds: optional(number),
  reference: optional(anyText),
  /** A word for programs, such as auth_api_unavailable. */
  code: anyText,
  message: anyText,
});
export interface CentralAuthIssue extends TypeOf<typeof issue> {}
export const decodeCentralAuthIssue: Decoder<CentralAuthIssue> = fieldDecoder<CentralAuthIssue>(issue, 'Invalid account issue.');

/**
 * The status decides which fields exist: a `user` is there only when signed in. An issue is
 * required in `error` but optional in `code_sent`, so a problem can be told while the challenge
 * and its times stay at hand.
 */
const state = variants('status', {
  loading: {},
  signed_out: {},
  signing_in: {},
  code_sent: {
    /** The code itself, which only an account service under development tells. */
    developmentCode: optional(anyText),
    challengeId: anyText,
    email: anyText,
    /** Both in milliseconds. */
    expiresAt: number,
    resendAvailableAt: number,
    issue: optional(issue as Rule<CentralAuthIssue>),
  },
  signed_in: { user: user as Rule<CentralAuthUser> },
  error: { issue: issue as Rule<CentralAuthIssue> },
});
export type CentralAuthState = TypeOf<typeof state>;
export const decodeCentralAuthState: Decoder<CentralAuthState> = decoder(state, 'Invalid account state.');

export const decodeAccountEmail: Decoder<string> = decoder(text(INPUT_LIMITS.email), 'Invalid email.');
/**
 * Pairs the code with the `challengeId` that the `code_sent` state carries, so that state has to
 * be kept until the code is sent.
 */
const codeCheck = record({ challengeId: text(INPUT_LIMITS.identifier), code: text(INPUT_LIMITS.identifier) });
export interface EmailCodeVerification extends TypeOf<typeof codeCheck> {}
export const decodeEmailCodeVerification: Decoder<EmailCodeVerification> = decoder<EmailCodeVerification>(
  codeCheck,
  'Invalid sign-in code.',
);
export const decodeAccountName: Decoder<string> = decoder(text(INPUT_LIMITS.accountName), 'Invalid name.');
/**
 * The size is tested after `bytes` has accepted the value, and a picture of exactly `storedBytes`
 * still passes. The refusal below spells out the types and the size by hand, so a change here
 * needs one there.
 */
const picture = record({
  mimeType: oneOf(['image/png', 'image/jpeg', 'image/webp']),
  bytes: where(bytes, ({ length }) => length <= AVATAR_IMAGE_LIMITS.storedBytes),
});
export interface AccountPicture extends TypeOf<typeof picture> {}
export const accountPicture: Rule<AccountPicture> = picture;
/** Null takes the picture away. */
export const decodeAccountPicture: Decoder<AccountPicture | null> = decoder(
  nullable(accountPicture),
  'The avatar must be a PNG, JPEG or WebP image of 512 KB or less.',
);
