/** What an application and the servers that it runs say to each other: one line each, over the pipes of the child process. */
import { boolean, type Decoder, decoder, identifier, oneOf, record, type TypeOf, text } from '@tevu/contracts/decoder-kit';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';

const build = record({
  version: text(64),
  commit: text(64),
  variant: oneOf(['production', 'dev', 'preview']),
  isPackaged: boolean,
});
const start = record({ serverName: text(INPUT_LIMITS.serverName), ownerSecret: text(256, 1), build });
/** The first line to a child. Its secret comes this way because everybody of the same user can read an environment. */
export type LocalServerStart = TypeOf<typeof start>;
export const decodeStart: Decoder<LocalServerStart> = decoder<LocalServerStart>(start, 'Invalid start of a local server.');

const ready = record({
  serverId: identifier,
  serverName: text(INPUT_LIMITS.serverName),
  apiUrl: text(200, 1),
  fingerprint: text(64, 1),
  publicKey: text(1000, 1),
  ownerMemberId: identifier,
});
/** How a child is reached, and who it proves to be. */
export type LocalServerReady = TypeOf<typeof ready>;
const decodeReady: Decoder<LocalServerReady> = decoder<LocalServerReady>(ready, 'Invalid ready line.');

const READY = 'TEVU_LOCAL_SERVER_READY ';
export const readyLine = (server: LocalServerReady): string => `${READY}${JSON.stringify(server)}\n`;
/** Null for any other line that a child prints. */
export const parseReadyLine = (line: string): LocalServerReady | null =>
  line.startsWith(READY) ? decodeReady(JSON.parse(line.slice(READY.length))) : null;
