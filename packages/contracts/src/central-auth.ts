/** The person's account: signed in at the account service, or kept on this computer alone. */
import {
  anyText,
  type Decoder,
  decoder,
  fieldDecoder,
  literal,
  nullable,
  number,
  optional,
  type Rule,
  record,
  spare,
  type TypeOf,
  variants,
} from './decoder-kit.ts';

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

const issue = record({
  retryAfterSeconds: optional(number),
  reference: optional(anyText),
  /** A word for programs, such as auth_api_unavailable. */
  code: anyText,
  message: anyText,
});
export interface CentralAuthIssue extends TypeOf<typeof issue> {}
export const decodeCentralAuthIssue: Decoder<CentralAuthIssue> = fieldDecoder<CentralAuthIssue>(issue, 'Invalid account issue.');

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
