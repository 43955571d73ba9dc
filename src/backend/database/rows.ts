import { type ConversationMessage, conversationMessage } from '@tevu/contracts/conversation-message';
import { decoder } from '@tevu/contracts/decoder-kit';
import { isNumber, isString } from '@tevu/contracts/runtime-values';
import type { DatabaseRow } from './connection.ts';

const required =
  <T>(is: (value: unknown) => value is T) =>
  (row: DatabaseRow, name: string): T => {
    const value = row[name];
    if (!is(value)) throw new Error(`Invalid SQLite column: ${name}`);
    return value;
  };
const optional =
  <T>(is: (value: unknown) => value is T) =>
  (row: DatabaseRow, name: string): T | null =>
    row[name] === null ? null : required(is)(row, name);

export const requiredStringColumn = required(isString);
export const optionalStringColumn = optional(isString);
export const requiredNumberColumn = required(isNumber);
export const optionalNumberColumn = optional(isNumber);

const decodeConversationMessage = decoder(conversationMessage, 'Invalid conversation message.');
/** The `message_json` of a stored message. */
export const decodeConversationMessageJson = (json: string): ConversationMessage => decodeConversationMessage(JSON.parse(json));
