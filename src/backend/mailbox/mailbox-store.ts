import { join } from 'node:path';
import { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import type { TevuDatabase } from '../database/tevu-database.ts';
import { type AttendedTurns, TurnAttendance } from './attended-turns.ts';
import { type ChatRows, chatRows } from './chat-rows.ts';
import { DelegationBudget } from './delegation/budget-requests.ts';
import { type DelegationDecisions, delegationDecisions } from './delegation/decisions.ts';
import { DelegationJournal } from './delegation/journal.ts';
import { type DelegationPositions, delegationPositions } from './delegation/positions.ts';
import { type DelegationTrees, delegationTrees } from './delegation/trees.ts';
import { type Deliveries, deliveries } from './deliveries.ts';
import { MailboxDeliveryGate } from './delivery-gate.ts';
import { type Drafts, drafts, dropOldDrafts } from './drafts.ts';
import { EditHolds } from './edit-holds.ts';
import type { MailboxHooks } from './hooks.ts';
import { importLegacyMailbox } from './legacy-import.ts';
import type { MailboxFiles } from './mailbox-files.ts';
import { MailboxState } from './mailbox-state.ts';
import { type ProtectedClaude, protectedClaude } from './protected-claude.ts';
import { type QueueEdits, queueEdits } from './queue-edits.ts';
import { type QueueView, queueView } from './queue-view.ts';
import { type Reactions, reactions } from './reactions.ts';
import { removeReleasedFiles } from './released-files.ts';
import { type Replies, replies } from './replies.ts';
import { type Sending, sending } from './sending.ts';
import { type StartingOrder, startingOrder } from './starting-order.ts';
import { type StoredFiles, storedFiles } from './stored-files.ts';
import { type TaskMail, taskMail } from './task-mail.ts';
import { type TurnProgress, turnProgress } from './turn-progress.ts';
import { MailViews } from './views.ts';

const { rewrap, sync } = causeHelpers(StoredStateFailure);

/**
 * Every message between people, agents and routines, and what became of it. A message that was taken is kept, starts once,
 * and stands in the chats where people look for it.
 *
 * Each part of it is a module of this folder over one state: the database, and in memory the mail that has not ended. All
 * changes join the caller's transaction, so they can be stored together with what follows from them. Nothing here tells the
 * pages: whoever changes mail publishes the queue.
 */
export interface MailboxStore
  extends Sending,
    StartingOrder,
    TurnProgress,
    AttendedTurns,
    Deliveries,
    QueueView,
    QueueEdits,
    ChatRows,
    Reactions,
    Replies,
    TaskMail,
    DelegationPositions,
    DelegationTrees,
    DelegationDecisions,
    ProtectedClaude,
    Drafts,
    StoredFiles {
  readonly gate: MailboxDeliveryGate;
  /** Before anything reads the mailbox. */
  initialize(): Effect.Effect<void, StoredStateFailure>;
  dispose(): void;
}

interface MailboxOptions {
  readonly database: TevuDatabase;
  readonly files: MailboxFiles;
  readonly hooks: MailboxHooks;
}

export const createMailboxStore = ({ database, files, hooks }: MailboxOptions): MailboxStore => {
  const state = new MailboxState(database);
  const views = new MailViews(state);
  const gate = new MailboxDeliveryGate();
  const budget = new DelegationBudget(database);
  const journal = new DelegationJournal(state, hooks);
  const attendance = new TurnAttendance(state, views);
  const holds = new EditHolds(state, hooks);
  const shared = { state, views, hooks, gate, files, budget, journal, attendance, holds };
  const claude = protectedClaude(state);

  return {
    gate,
    ...sending(shared),
    ...startingOrder(state, views),
    ...turnProgress(shared),
    latchMixedBatch: (turnId, deliveryIds) => attendance.latchMixedBatch(turnId, deliveryIds),
    turnTookUnattendedSteer: (turnId) => attendance.turnTookUnattendedSteer(turnId),
    chatTaskStartSource: (agentId, turnId) => attendance.chatTaskStartSource(agentId, turnId),
    ...deliveries(state, views),
    ...queueView(state, views),
    ...queueEdits(shared),
    ...chatRows(state, views),
    ...reactions(state),
    ...replies(state),
    ...taskMail(state, files),
    ...delegationPositions(state, budget),
    ...delegationTrees(state, budget, journal),
    ...delegationDecisions(shared),
    ...claude,
    ...drafts(state, files),
    ...storedFiles(state, files),

    initialize: Effect.fn('MailboxStore.initialize')(function* () {
      yield* rewrap(files.initialize());
      yield* importLegacyMailbox(state, database, join(database.userDataPath, 'mailbox.json'));
      // Their admission ended with the last run of this host.
      yield* claude.interruptProtectedClaude();
      yield* sync(() => dropOldDrafts(state));
      yield* removeReleasedFiles(state, files);
      holds.watchAll();
    }),

    dispose: () => holds.dispose(),
  };
};
