/** What a host says of itself before anything else, and in every refusal for want of a version. */
import {
  type Decoder,
  filled,
  integer,
  list,
  oneOf,
  prepared,
  REFUSED,
  record,
  spare,
  type TypeOf,
  text,
  where,
} from '../decoder-kit.ts';

/** Capabilities that a reader of the first builds takes, and one of today's. */
export const NARROW_CAPABILITIES = 64;
export const WIDE_CAPABILITIES = 256;

export const protocolNumber = integer(1, 65_535);
const range = where(record({ minimum: protocolNumber, maximum: protocolNumber }), ({ minimum, maximum }) => minimum <= maximum);
const supportRule = (maximum: number) =>
  record({
    appVersion: text(64),
    protocol: range,
    capabilities: prepared(list(filled(64), maximum), (value) => value),
    platform: spare(oneOf(['linux', 'windows', 'darwin']), 'platform of a host'),
  });
const wide = supportRule(WIDE_CAPABILITIES);
export interface TeamProtocolSupport extends TypeOf<typeof wide> {}

const SENTENCE = 'Invalid Team API compatibility response.';
/** Each capability comes once, where it was named first. */
export const decodeTeamProtocolSupport = (value: unknown, maximum: number = WIDE_CAPABILITIES): TeamProtocolSupport => {
  const support = supportRule(maximum).read(value);
  if (support === REFUSED) throw new Error(SENTENCE);
  return { ...support, capabilities: [...new Set(support.capabilities)] };
};
export const decodeSupportAnswer: Decoder<TeamProtocolSupport> = (value) => decodeTeamProtocolSupport(value);
