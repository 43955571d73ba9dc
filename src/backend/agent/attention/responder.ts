import type { MessageSender } from '@tevu/contracts/queue';

/** Who answers; nobody is named for the person at this computer, who may give every answer. */
export interface Responder {
  /** The owner of the server, or an admin. */
  readonly privileged: boolean;
  readonly sender?: MessageSender;
  /** The application itself, because nobody answered in time. */
  readonly automatic?: true;
}

/** It never presses what only the owner or an admin may press. */
export const AUTOMATIC_RESPONDER: Responder = { privileged: false, automatic: true };

export const mayDecideForOwner = (responder?: Responder): boolean => responder === undefined || responder.privileged;
