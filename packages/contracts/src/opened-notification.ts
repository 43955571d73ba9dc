import { anyText, type Decoder, fieldDecoder, nullable, optional, record, type TypeOf } from './decoder-kit.ts';

const opened = record({
  serverId: anyText,
  agentId: anyText,
  /** Null for the agent's own chat. */
  threadId: nullable(anyText),
  channelId: optional(anyText),
});
/** Where the desktop notification leads that the person clicked. */
export interface OpenedNotification extends TypeOf<typeof opened> {}
export const decodeNotificationOpenedEvent: Decoder<OpenedNotification> = fieldDecoder<OpenedNotification>(
  opened,
  'Invalid opened notification.',
);
