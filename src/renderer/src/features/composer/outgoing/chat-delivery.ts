import type { ServerSummary } from '@tevu/contracts/servers';
import { type Plug, plugsOf } from '../../../plugs.ts';
import type { ChatTarget } from '../../conversation/model/chat-target.ts';
import type { PendingSend } from './pending-send.ts';

export type SendOutcome =
  | { readonly messageId: string }
  /** `isRejected`: it never left this page. Else nobody knows whether it arrived. */
  | { readonly failure: unknown; readonly isRejected: boolean };

/**
 * How the messages of one kind of chat reach their host, from the default export of a `*.chat-delivery.ts`. Until there is one, they
 * wait. One window sends for all: each request must name the server of the message, which need not be the one that the window shows.
 */
export interface ChatDelivery extends Plug {
  readonly id: ChatTarget['kind'];
  /** `onSenderScope` keeps the proof of who sent it before the message leaves: the answer may never come. */
  readonly send: (send: PendingSend, onSenderScope: (senderScope: string) => Promise<unknown>) => Promise<SendOutcome>;
  /** The host's id of the message when it has it; null when it does not say so. */
  readonly lookUp: (send: PendingSend) => Promise<string | null>;
  /** The host takes a repeated message for the same one. */
  readonly recognisesRepeats: (server: ServerSummary | undefined) => boolean;
}

const deliveries = plugsOf<ChatDelivery>(
  import.meta.glob<ChatDelivery>('../../**/*.chat-delivery.ts', { eager: true, import: 'default' }),
);
export const deliveryOf = ({ kind }: ChatTarget): ChatDelivery | undefined => deliveries.find(({ id }) => id === kind);
