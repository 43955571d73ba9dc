import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { QueuedMessageReference, QueuedMessageUpdate, QueueOrder, SteerRequest } from '@tevu/contracts/message-requests';
import type { AgentQueueSnapshot, QueueEditRequest } from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import type { WriteCheck } from '../../mailbox/queue-controls.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';

type Operation<Value = void> = Effect.Effect<Value, AgentOperationFailed>;

/** What people do with messages that wait. */
export interface QueueCommands {
  listQueue(agentId: string): AgentQueueSnapshot;
  cancelQueuedMessage(message: QueuedMessageReference): Operation;
  /** Into the running turn that the person saw; where that does not work, the message keeps its place. */
  steerQueuedMessage(message: SteerRequest, assertWritable?: WriteCheck): Operation;
  updateQueuedMessage(message: QueuedMessageUpdate, assertWritable?: () => void): Operation;
  /** Answers the queue once the edit has ended. */
  editQueuedMessage(edit: QueueEditRequest, assertWritable?: () => void): Operation<AgentQueueSnapshot | null>;
  reorderQueue(order: QueueOrder, assertWritable?: () => void): Operation;
}

const assertLength = (text: string): void => {
  if (text.length > INPUT_LIMITS.messageText) throw new Error(sourceText('error.agent.messageTooLong'));
};

export const queueCommands = ({ agents: { store }, conversations, mailbox, queue, turns }: AgentCollaborators): QueueCommands => {
  const follow = (agentId: string) =>
    sync(() => {
      conversations.sync.emitQueue(agentId);
      turns.drain.scheduleDrain(agentId);
    });

  const save = Effect.fnUntraced(function* (
    { agentId, deliveryId, text, keepAttachmentIds, attachmentDraftIds }: QueuedMessageUpdate,
    editId: string | undefined,
    assertWritable: (() => void) | undefined,
  ) {
    yield* sync(() => assertLength(text));
    yield* rewrap(
      mailbox.updateQueuedMessage(
        agentId,
        deliveryId,
        text,
        keepAttachmentIds,
        attachmentDraftIds,
        editId,
        undefined,
        assertWritable,
      ),
    );
    yield* follow(agentId);
  });

  return {
    listQueue: (agentId) => conversations.sync.queueSnapshot(store.require(agentId).id),
    cancelQueuedMessage: ({ agentId, deliveryId }) => rewrap(queue.cancel(agentId, deliveryId)),

    steerQueuedMessage: (message, assertWritable) =>
      Effect.andThen(
        sync(() => {
          if (store.isHidden(message.agentId)) throw new Error(sourceText('error.backend.recipientHidden'));
        }),
        rewrap(queue.steer(message, (threadId) => assertWritable?.(threadId))),
      ),

    updateQueuedMessage: (message, assertWritable) => save(message, undefined, assertWritable),

    editQueuedMessage: Effect.fn('AgentService.editQueuedMessage')(function* (edit, assertWritable) {
      const { agentId, deliveryId, editId } = edit;
      if (edit.action === 'save') yield* save(edit, editId, assertWritable);
      else {
        yield* sync(() => {
          assertWritable?.();
          if (edit.action === 'begin') mailbox.beginQueueEdit(agentId, deliveryId, editId);
          else if (edit.action === 'cancel') mailbox.finishQueueEdit(agentId, deliveryId, editId);
          else mailbox.retainQueueEditAttachments(agentId, deliveryId, editId, edit.attachmentDraftIds);
        });
        // Whoever renews a hold changes nothing that people see.
        yield* follow(agentId);
      }
      return conversations.sync.queueSnapshot(agentId);
    }),

    reorderQueue: ({ agentId, deliveryIds }, assertWritable) =>
      Effect.andThen(rewrap(mailbox.reorderQueued(agentId, deliveryIds, assertWritable)), follow(agentId)),
  };
};
