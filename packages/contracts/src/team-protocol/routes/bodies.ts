import { pageAnchor } from '../../conversation-snapshot.ts';
import { type Decoder, decodeRecord, decoder, identifier, REFUSED, record } from '../../decoder-kit.ts';
import { isDynamicRecord } from '../../runtime-values.ts';
import type { QueryFields } from './route.ts';

/** For requests that say everything by their address. What stands in the body is not looked at. */
export const noFields: Decoder<undefined> = () => undefined;
/** For requests that name an agent and nothing else. */
export const agentReference: Decoder<{ agentId: string }> = decoder(record({ agentId: identifier }), 'Invalid agent id.');

/** For answers that say only that it is done. */
export const done: Decoder<undefined> = (value) => {
  if (value !== undefined) decodeRecord(value, 'team response');
};

/** A file as an answer: its handler names it, and a member reads it as it arrives. */
export interface Download {
  readonly kind: 'download';
}
export const download: Decoder<Download> = () => ({ kind: 'download' });

/** Which part of a chat a request asks for. */
export const pageFields: QueryFields<unknown> = {
  write: (input) => {
    const { anchor: given, limit } = isDynamicRecord(input) ? input : {};
    const anchor = pageAnchor.read(given);
    return {
      before: anchor !== REFUSED && anchor.type === 'before' ? anchor.cursor : undefined,
      around: anchor !== REFUSED && anchor.type === 'around' ? anchor.messageId : undefined,
      limit: limit === undefined || limit === null ? undefined : String(limit),
    };
  },
  read: (field) => {
    const [before, around, limit] = [field('before'), field('around'), field('limit')];
    if (before && around) throw new Error('Choose one conversation page anchor.');
    return {
      anchor: before ? { type: 'before', cursor: before } : around ? { type: 'around', messageId: around } : { type: 'latest' },
      ...(limit && { limit: Number(limit) }),
    };
  },
};
