import type { BytesPath } from './lifted-bytes.ts';

/** Bytes beside a message: short ones as base64 text, long ones at an address that works once. */
export interface CarriedBytes {
  readonly path: BytesPath;
  readonly text?: string;
  readonly address?: string;
}

/** What the page's part of the bridge sends through its binding. Every message with an id gets an answer with that id. */
export type MessageFromPage =
  | { readonly kind: 'hello' }
  | { readonly kind: 'leave'; readonly address: string; readonly userGesture: boolean }
  | { readonly kind: 'path'; readonly id: number }
  | { readonly kind: 'upload'; readonly id: number; readonly size: number }
  | {
      readonly kind: 'request';
      readonly id: number;
      readonly channel: string;
      readonly values: readonly unknown[];
      readonly bytes?: readonly CarriedBytes[];
    };

export interface Answer {
  readonly kind: 'answer';
  readonly id: number;
  readonly value?: unknown;
  readonly error?: string;
  readonly bytes?: readonly CarriedBytes[];
}
export interface Event {
  readonly kind: 'event';
  readonly channel: string;
  readonly values: readonly unknown[];
  readonly bytes?: readonly CarriedBytes[];
}
export type MessageToPage = Answer | Event;
