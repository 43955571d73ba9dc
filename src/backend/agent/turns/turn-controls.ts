import { takesMessagesAtWork } from '@tevu/contracts/agent-providers';
import { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { SteerableTurn } from '../../mailbox/queue-controls.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import { namesOf, type TurnAgents } from './collaborators.ts';
import type { TurnInput } from './turn-input.ts';
import type { TurnLifecycle } from './turn-lifecycle.ts';

const { sync } = causeHelpers(StoredStateFailure);

interface Ports {
  readonly agents: Pick<TurnAgents, 'list'>;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly lifecycle: TurnLifecycle;
  readonly input: TurnInput;
  readonly scheduleDrain: (agentId: string) => void;
}

/** What people do to work that has begun. */
export class TurnControls {
  readonly #ports: Ports;

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  /** The turn of the agent's own chat, into which a message can go. */
  steerableTurn(agentId: string): SteerableTurn | null {
    const { conversations, lifecycle } = this.#ports;
    const turn = lifecycle.turns.get(conversations.runtime.workingSnapshot(agentId)?.activeTurnId ?? '');
    if (turn === null || turn.isEnding) return null;
    const { turnId, threadId, externalThreadId, client } = turn;
    return {
      turnId,
      threadId,
      canSteer: takesMessagesAtWork(client.provider),
      steer: (message, assertDispatch) =>
        Effect.suspend(() => {
          const params = {
            threadId: externalThreadId,
            expectedTurnId: turnId,
            clientUserMessageId: message.delivery.id,
            input: this.#inputOf(message),
          };
          return client.request('turn/steer', params, () => null, { assertDispatch });
        }),
    };
  }

  #inputOf(message: DeliveryContext) {
    return this.#ports.input.of([message], namesOf(this.#ports.agents));
  }

  /** Ends one message, wherever it is: in the queue, on its way to the program, or in a turn, which then ends with it. */
  readonly stopDelivery = Effect.fn('TurnControls.stopDelivery')({ self: this }, function* (deliveryId: string) {
    const { conversations, lifecycle, mailbox, scheduleDrain } = this.#ports;
    const context = yield* sync(() => mailbox.getDelivery(deliveryId));
    if (context === null) return;
    const { recipientAgentId: agentId, status, turnId } = context.delivery;
    if (status === 'running' && turnId !== null) {
      yield* lifecycle.interruptTurn(agentId, turnId);
      return;
    }
    yield* sync(() => {
      if (status === 'queued') mailbox.cancelNow(agentId, deliveryId);
      else if (status === 'starting' && context.handedOver !== true) mailbox.settleDeliveries([deliveryId], 'interrupted');
      else {
        // The program has it: its turn ends as soon as it shows.
        const starting = lifecycle.turns.starting().find(({ deliveryIds }) => deliveryIds.includes(deliveryId));
        if (starting !== undefined) starting.isStopped = true;
      }
      conversations.sync.emitQueue(agentId);
      scheduleDrain(agentId);
    });
  });
}
