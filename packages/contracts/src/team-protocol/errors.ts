/** The body of every refusal, in all versions. */

import { clipText } from '../clip-text.ts';
import {
  type Decoder,
  decoder,
  finite,
  identifier,
  nullable,
  oneOf,
  optional,
  record,
  type TypeOf,
  text,
  time,
} from '../decoder-kit.ts';
import { isDynamicRecord } from '../runtime-values.ts';
import { decodeTeamProtocolSupport, NARROW_CAPABILITIES, protocolNumber, type TeamProtocolSupport } from './support.ts';

/** Why a host refused a request, for the program of the member. A member's connection ends on a code that is not here. */
export const TEAM_ERROR_CODES = [
  'client_update_required',
  'host_update_required',
  'protocol_error',
  'project_scope_update_required',
] as const;
export type TeamErrorCode = (typeof TEAM_ERROR_CODES)[number];

/** What a member needs to go on after somebody else changed a file of a project. */
const details = record({
  currentSha256: optional(nullable(text(64))),
  currentRev: optional(finite),
  holder: optional(record({ memberId: identifier, agent: nullable(text(128)) })),
  expiresAt: optional(time),
});
export interface TeamErrorDetails extends TypeOf<typeof details> {}

const body = record({
  error: text(100_000),
  code: optional(oneOf(TEAM_ERROR_CODES)),
  client: optional(record({ appVersion: text(64), protocol: protocolNumber })),
  ...details.fields,
});
export interface TeamErrorBody extends TeamErrorDetails {
  readonly error: string;
  readonly code?: TeamErrorCode;
  readonly client?: { readonly appVersion: string; readonly protocol: number };
  /** Its first capabilities: old readers take no more. */
  readonly host?: Omit<TeamProtocolSupport, 'platform'>;
}
const SENTENCE = 'Invalid Team protocol v1 HTTP error response.';
const readBody = decoder(body, SENTENCE) as Decoder<Omit<TeamErrorBody, 'host'>>;

export const decodeTeamError: Decoder<TeamErrorBody> = (value) => {
  const read = readBody(value);
  if (!isDynamicRecord(value) || value.host === undefined) return read;
  try {
    const { appVersion, capabilities, protocol } = decodeTeamProtocolSupport(value.host, NARROW_CAPABILITIES);
    return { ...read, host: { appVersion, protocol, capabilities } };
  } catch {
    throw new Error(SENTENCE);
  }
};

export const encodeTeamError = ({ error, host, ...rest }: TeamErrorBody): TeamErrorBody =>
  decodeTeamError({
    ...rest,
    error: clipText(error, 100_000),
    ...(host && { host: { ...host, capabilities: host.capabilities.slice(0, NARROW_CAPABILITIES) } }),
  });
