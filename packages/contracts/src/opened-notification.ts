import { anyText, type Decoder, decoder, fieldDecoder, nullable, optional, record, type TypeOf } from './decoder-kit.ts';

const opened = record({
  serverId: anyText,
  agentId: anyText,
  /** Null for the agent's own chat. */
  threadId: nullable(anyText),
  channelId: optional(anyText),
});
/** Where the desktop notification leads that the person clicked. */
export interface OpenedNotification extends TypeOf<typeof opened> {}
export const decodeTakenNotification: Decoder<OpenedNotification | null> = decoder(
  nullable(opened),
  'Invalid opened notification.',
);
export const decodeNotificationOpenedEvent: Decoder<OpenedNotification> = fieldDecoder<OpenedNotification>(
  opened,
  'Invalid opened notification.',
);
