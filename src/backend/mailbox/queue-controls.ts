import type { SteerFallback } from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Result } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import { AppServerError } from '../providers/clients/contract.ts';
import type { MailboxStore } from './mailbox-store.ts';
import type { DeliveryContext } from './views.ts';

const { sync } = causeHelpers(StoredStateFailure);

/** The turn that an agent runs in its own chat. */
export interface SteerableTurn {
  readonly turnId: string;
  readonly threadId: string;
  /** Whether the agent's program takes messages while it works. */
  readonly canSteer: boolean;
  /** Hands the message to the program. `assertDispatch` runs right before, and its throw sends nothing. */
  readonly steer: (message: DeliveryContext, assertDispatch: () => void) => Effect.Effect<unknown, { readonly cause?: unknown }>;
}

export interface QueueControlPorts {
  readonly mailbox: MailboxStore;
  readonly runningTurn: (agentId: string) => SteerableTurn | null;
  readonly publishQueue: (agentId: string) => void;
  readonly scheduleDrain: (agentId: string) => void;
  /** The thread of the side task that a delivery belongs to. */
  readonly taskThreadId: (deliveryId: string) => string | null;
}

export interface SteerInput {
  readonly agentId: string;
  readonly deliveryId: string;
  /** The turn that the person saw. */
  readonly expectedTurnId: string;
}

/** Checks that a person may change the agent's queue, or write in one thread; throws to refuse. */
export type WriteCheck = (threadId?: string) => void;

/** What people do with one queued message from the chat. */
export class QueueControls {
  readonly #ports: QueueControlPorts;

  constructor(ports: QueueControlPorts) {
    this.#ports = ports;
  }

  readonly cancel = Effect.fn('QueueControls.cancel')({ self: this }, function* (agentId: string, deliveryId: string) {
    yield* this.#ports.mailbox.cancel(agentId, deliveryId);
    yield* this.#show(agentId);
  });

  /**
   * Puts a waiting message into the running turn. Where that does not work it keeps its place in the queue and its row says
   * why. When the turn has ended meanwhile, the message starts one by itself.
   */
  readonly steer = Effect.fn('QueueControls.steer')(
    { self: this },
    function* ({ agentId, deliveryId, expectedTurnId }: SteerInput, guard: (threadId: string) => void) {
      const turn = this.#ports.runningTurn(agentId);
      const message = yield* sync(() => this.#waiting(agentId, deliveryId));
      if (turn?.turnId === expectedTurnId) {
        yield* sync(() => guard(turn.threadId));
        if (turn.canSteer) yield* this.#steerInto(turn, message, guard);
        else yield* sync(() => this.#noteFallback(message, 'provider-unsupported'));
      }
      yield* this.#show(agentId);
    },
    // A message that is on its way must arrive or come back.
    Effect.uninterruptible,
  );

  /** To run before a control changes the delivery for a person; nothing when no person asks. */
  deliveryGuard(agentId: string, deliveryId: string, assertWritable?: WriteCheck): (() => void) | undefined {
    if (assertWritable === undefined) return undefined;
    return () => {
      assertWritable();
      if (this.#ports.mailbox.getDelivery(deliveryId)?.delivery.recipientAgentId !== agentId) {
        throw new Error(sourceText('error.backend.queuedMessageNotFound'));
      }
      const threadId = this.#ports.taskThreadId(deliveryId);
      if (threadId !== null) assertWritable(threadId);
    };
  }

  #waiting(agentId: string, deliveryId: string): DeliveryContext {
    const { mailbox } = this.#ports;
    const message = mailbox.getDelivery(deliveryId);
    if (message?.delivery.recipientAgentId !== agentId) throw new Error(sourceText('error.backend.queuedMessageNotFound'));
    if (!mailbox.steersChatTurn(deliveryId)) throw new Error(sourceText('error.backend.queuedMessageUnavailable'));
    return message;
  }

  readonly #steerInto = Effect.fn('QueueControls.steerInto')(
    { self: this },
    function* ({ turnId, threadId, steer }: SteerableTurn, message: DeliveryContext, guard: (threadId: string) => void) {
      const { mailbox, publishQueue } = this.#ports;
      const { id, recipientAgentId } = message.delivery;
      yield* sync(() => mailbox.markSteering(id, turnId));
      yield* sync(() => publishQueue(recipientAgentId));
      let wasRefused = false;
      const assertDispatch = () => {
        wasRefused = true;
        guard(threadId);
        wasRefused = false;
      };
      const steered = yield* Effect.result(steer(message, assertDispatch));
      if (Result.isSuccess(steered)) {
        yield* sync(() => mailbox.markRunning(id, turnId));
        return;
      }
      // The program may have shown the message in its turn before the request failed.
      if (mailbox.getDelivery(id)?.delivery.status === 'running') return;
      const neverArrived = wasRefused || steered.failure.cause instanceof AppServerError;
      yield* mailbox.restoreUnsteered(id, turnId, !neverArrived);
      yield* sync(() => this.#noteFallback(message, 'steer-failed'));
    },
  );

  /** Only a person wonders why a message still waits. */
  #noteFallback({ delivery }: DeliveryContext, reason: SteerFallback): void {
    if (delivery.sender.kind === 'user') this.#ports.mailbox.noteSteerFallback(delivery.id, reason);
  }

  #show(agentId: string): Effect.Effect<void, StoredStateFailure> {
    return sync(() => {
      this.#ports.publishQueue(agentId);
      this.#ports.scheduleDrain(agentId);
    });
  }
}
