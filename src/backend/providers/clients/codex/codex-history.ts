/** Reads the stored turns of a Codex thread, a page at a time. */
import { type Decoder, decodeRecord, requiredString } from '@tevu/contracts/decoder-kit';
import { isFiniteNumber } from '@tevu/contracts/ipc-bounded-values';
import { isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import {
  type AgentProviderClient,
  type HistoryFragment,
  type HistoryRequest,
  ProviderClientOperationError,
  type ThreadItem,
} from '../contract.ts';
import { decodeThreadItem } from '../thread-items.ts';
import { withPhases } from './codex-phases.ts';

const PAGE_SIZE = 50;

interface Page<Entry> {
  readonly data: readonly Entry[];
  readonly nextCursor: string | null;
}
const pageOf =
  <Entry>(decodeEntry: Decoder<Entry>, label: string): Decoder<Page<Entry>> =>
  (value) => {
    const { data, nextCursor } = decodeRecord(value, label);
    if (!Array.isArray(data)) throw new Error(`Invalid ${label}.`);
    return { data: data.map(decodeEntry), nextCursor: isString(nextCursor) ? nextCursor : null };
  };

export const decodeHistoryTurn = (value: unknown): Pick<HistoryFragment, 'startedAt' | 'status'> & { readonly id: string } => {
  const { id, status, startedAt } = decodeRecord(value, 'Codex history turn');
  if (!isString(id)) throw new Error('Invalid Codex history turn.');
  return { id, ...(isString(status) && { status }), ...(isFiniteNumber(startedAt) && { startedAt }) };
};
const decodeTurns = pageOf(decodeHistoryTurn, 'Codex history page');

const decodeItems = (turnId: string) =>
  pageOf((value): ThreadItem => {
    const entry = decodeRecord(value, 'Codex history item');
    if (requiredString(entry, 'turnId') !== turnId) throw new Error('Codex returned an item for the wrong turn.');
    return decodeThreadItem(entry.item);
  }, 'Codex history page');

/** A program that pages in a circle would be read for ever. */
const freshCursor = (next: string, seen: Set<string>, kind: 'turn' | 'item'): string => {
  if (seen.has(next)) throw new Error(`Codex returned a repeated ${kind} history cursor.`);
  seen.add(next);
  return next;
};

type Consume = (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>;

export const readCodexHistory = (
  client: Pick<AgentProviderClient, 'request'>,
  { threadId, items }: HistoryRequest,
  consume: Consume,
): Effect.Effect<void, ProviderClientOperationError> => {
  /** Goes through all pages of a list, until the reader answers false. */
  const eachPage = Effect.fnUntraced(function* <Entry>(
    kind: 'turn' | 'item',
    params: object,
    decode: Decoder<Page<Entry>>,
    read: (page: Page<Entry>) => Effect.Effect<boolean, unknown>,
  ) {
    const seen = new Set<string>();
    let cursor: string | null = null;
    do {
      const page: Page<Entry> = yield* client.request(
        `thread/${kind}s/list`,
        { threadId, limit: PAGE_SIZE, ...params, ...(cursor !== null && { cursor }) },
        decode,
      );
      if (!(yield* read(page))) return false;
      const next = page.nextCursor;
      cursor = next === null ? null : yield* Effect.try({ try: () => freshCursor(next, seen, kind), catch: (error) => error });
    } while (cursor !== null);
    return true;
  });

  const readTurn = Effect.fnUntraced(function* ({ id: turnId, ...turn }: ReturnType<typeof decodeHistoryTurn>) {
    const hasEnded = turn.status !== 'inProgress';
    if (items === 'none') return yield* consume({ turnId, ...turn, items: [], complete: hasEnded });
    let itemOffset = 0;
    return yield* eachPage('item', { turnId, sortDirection: 'asc' }, decodeItems(turnId), ({ data, nextCursor }) => {
      const fragment = { turnId, ...turn, items: withPhases(data), complete: hasEnded && nextCursor === null, itemOffset };
      itemOffset += data.length;
      return consume(fragment);
    });
  });

  const readTurns = ({ data }: Page<ReturnType<typeof decodeHistoryTurn>>) =>
    Effect.gen(function* () {
      for (const turn of data) if (!(yield* readTurn(turn))) return false;
      return true;
    });

  return eachPage('turn', { sortDirection: 'desc', itemsView: 'notLoaded' }, decodeTurns, readTurns).pipe(
    Effect.asVoid,
    Effect.mapError((failure) =>
      failure instanceof ProviderClientOperationError
        ? failure
        : new ProviderClientOperationError({ cause: failure instanceof Error ? failure : new Error(String(failure)) }),
    ),
  );
};
