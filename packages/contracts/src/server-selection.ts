/**
 * Changing the active server. A change that takes time is prepared first and committed later: any other choice that is made
 * in between wins.
 */
import { anyText, count, type Decoder, decodeRecord, decoder, identifier, optional, record, type TypeOf } from './decoder-kit.ts';
import { decodeServers, type ServerSummary } from './servers.ts';

export const decodeServerId: Decoder<string> = decoder(identifier, 'Invalid server id.');

const wanted = record({ serverId: identifier, expectedActiveRevision: count });
export interface SelectionWish extends TypeOf<typeof wanted> {}
export const decodeSelectionWish: Decoder<SelectionWish> = decoder<SelectionWish>(wanted, 'Invalid server selection.');

/**
 * Takes the pair that a prepared selection hands out: its intent id and the revision it was
 * prepared against.
 */
const intent = record({ intentId: identifier, expectedActiveRevision: count });
export interface SelectionIntent extends TypeOf<typeof intent> {}
export const decodeSelectionIntent: Decoder<SelectionIntent> = decoder<SelectionIntent>(intent, 'Invalid server selection.');

const cancelled = record({ intentId: optional(identifier) });
/** Without an id, whatever is prepared ends, and every expectation of a window with it. */
export interface CancelledSelection extends TypeOf<typeof cancelled> {}
export const decodeCancelledSelection: Decoder<CancelledSelection> = decoder<CancelledSelection>(
  cancelled,
  'Invalid server selection.',
);

/**
 * Gives undefined in two cases: no entry is active, or the active one carries no revision.
 */
const activeRevisionOf = (servers: readonly ServerSummary[]): number | undefined =>
  servers.find(({ active }) => active)?.activeRevision;
/**
 * Stricter than decodeServers, which lets a list without any revision pass. Here the active server
 * must have one, so a list that gets through has exactly one active entry and the same revision on
 * all entries.
 */
const decodeStampedServers: Decoder<ServerSummary[]> = (value) => {
  const servers = decodeServers(value);
  if (activeRevisionOf(servers) === undefined) throw new Error('Invalid active server snapshot.');
  return servers;
};

/** Another choice came first. */
export interface SupersededSelection {
  readonly status: 'superseded';
  readonly servers: ServerSummary[];
}
/**
 * Its expectedActiveRevision equals the activeRevision of the active entry in servers; the decoder
 * below refuses an answer where they differ.
 */
export interface PreparedSelection {
  readonly status: 'prepared';
  readonly intentId: string;
  readonly expectedActiveRevision: number;
  readonly servers: ServerSummary[];
}
export interface CommittedSelection {
  readonly status: 'committed';
  readonly servers: ServerSummary[];
}

/**
 * The server list is checked first because both outcomes carry it. A superseded answer returns
 * before the intent id and the revision are looked at, since it needs neither.
 */
export const decodePrepareServerSelection: Decoder<PreparedSelection | SupersededSelection> = (value) => {
  const answer = decodeRecord(value, 'prepared server selection');
  const servers = decodeStampedServers(answer.servers);
  const { status, intentId, expectedActiveRevision } = answer;
  if (status === 'superseded') return { status, servers };
  if (status !== 'prepared' || !anyText.is(intentId)) throw new Error('Invalid prepare result.');
  // An answer prepared for revision 7 whose list already stands at 8 contradicts itself and is
  // refused.
  if (!count.is(expectedActiveRevision) || expectedActiveRevision !== activeRevisionOf(servers)) {
    throw new Error('Invalid prepared selection revision.');
  }
  return { status, intentId, expectedActiveRevision, servers };
};

/**
 * Checks the status before the list, so an unknown status is reported as an invalid commit result
 * even when the list is broken too. Both outcomes must bring a stamped list.
 */
export const decodeCommitServerSelection: Decoder<CommittedSelection | SupersededSelection> = (value) => {
  const { status, servers } = decodeRecord(value, 'committed server selection');
  if (status !== 'committed' && status !== 'superseded') throw new Error('Invalid commit result.');
  return { status, servers: decodeStampedServers(servers) };
};
