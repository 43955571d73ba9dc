import {
  anyText,
  boolean,
  instant,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  type TypeOf,
  uuid,
} from '@tevu/contracts/decoder-kit';
import { senderScope } from '@tevu/contracts/queue';
import { chatTargetRule } from '../../conversation/model/chat-target.ts';
import { draftRule } from '../draft.ts';

const pendingSend = record({
  /** The host recognises a repeat of the message by it. */
  clientMessageId: uuid,
  target: chatTargetRule,
  /** What "Edit" puts back into the composer. */
  draft: draftRule,
  /** Never renewed: hosts recognise a repeat for a limited time. */
  createdAt: instant,
  /** "sent": the host has it, and its row is about to be drawn. */
  state: oneOf(['waiting', 'sending', 'sent', 'failed']),
  /** What is known of whether the host has it. "unknown": an attempt may have reached it. */
  delivery: oneOf(['unattempted', 'unknown', 'rejected', 'confirmed']),
  /** The host's id of the message, once it has it. */
  messageId: nullable(anyText),
  error: nullable(record({ message: anyText, reference: nullable(anyText) })),
  /** A repeat does no harm. */
  retrySafe: boolean,
  /** Proves to the host that a repeat comes from the same person. */
  senderScope: optional(senderScope),
  /** The agent is busy: the message goes to its queue and shows there. */
  isForQueue: boolean,
});
/** A message on its way to its host. */
export interface PendingSend extends Readonly<TypeOf<typeof pendingSend>> {}
export const pendingSendRule: Rule<PendingSend> = pendingSend;

/** Rows of such messages have this before the client message id. */
export const PENDING_SEND_ID_PREFIX = 'pending:';
export const pendingSendRowId = ({ clientMessageId }: PendingSend): string => PENDING_SEND_ID_PREFIX + clientMessageId;

const HOUR_MS = 3_600_000;
/** Hosts answer for messages of the last twelve hours, by their own clock. */
const REPEAT_WINDOW_MS = 11 * HOUR_MS;
export const isTooOldToRepeat = ({ createdAt }: PendingSend): boolean => Date.now() - Date.parse(createdAt) > REPEAT_WINDOW_MS;
