import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { DELEGATION_DEPTH_LIMIT, type DelegationBudgetApproval } from '@tevu/contracts/ipc-approvals';
import type { QueuedMessageReceipt } from '@tevu/contracts/queue';
import { errorMessage } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Result } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { MailboxStore } from '../mailbox-store.ts';
import type { DelegationBudgetRequest } from './budget-requests.ts';
import { DelegationAdmissionError } from './positions.ts';

const { rewrap, sync } = causeHelpers(StoredStateFailure);

/** Handoffs that go out by themselves under one request. */
export const AUTOMATIC_HANDOFFS = 10;

/** What an agent hands on during a turn. */
export interface Handoff {
  readonly agentId: string;
  readonly turnId: string;
  /** The thread in which the agent works; a person is asked there. */
  readonly threadId: string;
  readonly taskId?: string;
  readonly recipientAgentIds: readonly string[];
  readonly text: string;
  /** Files to attach, as the agent names them. */
  readonly paths: readonly string[];
  readonly replyToMessageId: string | null;
  readonly expectsReply?: boolean;
  /** Of the tool call, so that a repeated call sends once. */
  readonly idempotencyKey: string;
}

export type HandoffResult =
  | { readonly status: 'sent'; readonly receipt: QueuedMessageReceipt; readonly newlySent: boolean }
  | {
      readonly status: 'awaiting_user_approval' | 'declined' | 'cancelled' | 'failed';
      readonly request: DelegationBudgetRequest;
    };

export interface ApprovalPorts {
  readonly database: DatabaseCore;
  readonly mailbox: MailboxStore;
  /** Null for an agent that takes no messages. */
  readonly agentName: (agentId: string) => string | null;
  /** Whether the agent runs everything without asking a person. */
  readonly neverAsks: (agentId: string) => boolean;
  /** Keeps a copy of a file that the agent may read, as a draft; answers its id. */
  readonly prepareFile: (agentId: string, path: string) => Effect.Effect<string, { readonly cause?: unknown }>;
  /** A message was stored: shows it, and lets it start. */
  readonly onSent: (receipt: QueuedMessageReceipt) => void;
}

type Failure = Pick<DelegationBudgetApproval, 'failureReason' | 'failureName'>;

/**
 * Agents hand work to each other by themselves up to a budget. Beyond it a person decides about each message. An agent that must
 * ask has no budget for one that never does: it could have done there what it may not do itself.
 */
export class DelegationApprovals {
  readonly #ports: ApprovalPorts;

  constructor(ports: ApprovalPorts) {
    this.#ports = ports;
  }

  readonly send = Effect.fn('DelegationApprovals.send')({ self: this }, function* (handoff: Handoff) {
    const known = this.#resultFor(handoff.idempotencyKey);
    if (known !== null) return known;
    const asked = yield* sync(() => (this.#mayGo(handoff) ? null : this.#ask(handoff)));
    if (asked !== null) return asked;
    const draftIds: string[] = [];
    const prepare = Effect.forEach(handoff.paths, (path) => this.#prepareFile(handoff.agentId, path, draftIds), {
      discard: true,
    });
    // Others may have used up the budget meanwhile.
    const sendOrAsk = sync(() => (this.#mayGo(handoff) ? this.#sendNow(handoff, draftIds) : this.#ask(handoff)));
    return yield* Effect.ensuring(Effect.andThen(rewrap(prepare), sendOrAsk), this.#discardUnsent(draftIds));
  });

  /** A person answers. Fails when nothing waits for an answer. */
  readonly respond = Effect.fn('DelegationApprovals.respond')(
    { self: this },
    function* (answer: { readonly requestId: string; readonly decision: 'accept' | 'decline' }) {
      const request = yield* sync(() => {
        const pending = this.#ports.mailbox.delegationBudgetRequest(answer.requestId);
        if (pending?.status !== 'pending') throw new Error(sourceText('error.backend.promptInactive'));
        if (answer.decision === 'decline') this.#finish(pending, 'declined');
        else this.#save(pending, 'committing');
        return pending;
      });
      if (answer.decision === 'accept') yield* this.#commit(request);
    },
  );

  /** After a start: sends what a person had allowed when the application ended. */
  readonly resume = Effect.fn('DelegationApprovals.resume')({ self: this }, function* () {
    const allowed = this.#ports.mailbox.delegationBudgetRequests().filter(({ status }) => status === 'committing');
    yield* Effect.forEach(allowed, (request) => this.#commit(request), { discard: true });
  });

  readonly #commit = Effect.fn('DelegationApprovals.commit')({ self: this }, function* (request: DelegationBudgetRequest) {
    const unreachable = request.approval.recipients.find(({ agentId }) => this.#ports.agentName(agentId) === null);
    if (unreachable !== undefined) {
      yield* sync(() => this.#finish(request, 'failed', { failureReason: 'recipient', failureName: unreachable.name }));
      return;
    }
    const draftIds: string[] = [];
    const send = Effect.gen({ self: this }, function* () {
      for (const path of request.paths) {
        const prepared = yield* Effect.result(this.#prepareFile(request.agentId, path, draftIds));
        if (Result.isSuccess(prepared)) continue;
        return yield* sync(() => this.#finish(request, 'failed', { failureReason: 'file', failureName: basename(path) }));
      }
      yield* sync(() => this.#sendAllowed(request, draftIds));
    });
    yield* Effect.ensuring(send, this.#discardUnsent(draftIds));
  });

  readonly #prepareFile = (agentId: string, path: string, draftIds: string[]) =>
    Effect.map(this.#ports.prepareFile(agentId, path), (draftId) => void draftIds.push(draftId));

  /** The files of a sent message are no drafts any more, so only those stay behind that nobody needs. */
  readonly #discardUnsent = (draftIds: readonly string[]) =>
    Effect.suspend(() =>
      Effect.forEach(draftIds, (draftId) => Effect.ignore(this.#ports.mailbox.discardDraft(draftId)), { discard: true }),
    );

  #resultFor(idempotencyKey: string): HandoffResult | null {
    const { mailbox } = this.#ports;
    const receipt = mailbox.receiptForKey(idempotencyKey);
    if (receipt !== null) return { status: 'sent', receipt, newlySent: false };
    const request = mailbox.delegationBudgetRequestForKey(idempotencyKey);
    return request && budgetResult(request);
  }

  /** Answers always may go. A handoff at too great a depth is refused, whatever the budget. */
  #mayGo(handoff: Handoff): boolean {
    const reply = this.#replyKind(handoff);
    return reply === 'answer' || (this.#unasked(handoff).length === 0 && (reply === 'reply' || this.#isWithinBudget(handoff)));
  }

  #replyKind({ agentId, replyToMessageId, recipientAgentIds }: Handoff) {
    return this.#ports.mailbox.replyKind(agentId, replyToMessageId, recipientAgentIds);
  }

  /** The recipients that would do without a question what the sender must ask for, unless the person let it write to them. */
  #unasked({ agentId, turnId, recipientAgentIds }: Handoff): string[] {
    const { mailbox, neverAsks } = this.#ports;
    const unasked = neverAsks(agentId) ? [] : recipientAgentIds.filter(neverAsks);
    if (unasked.length === 0) return unasked;
    const { rootMessageId } = mailbox.delegationForAgentMessage(agentId, turnId);
    const allowed = mailbox
      .delegationBudgetRequests()
      .filter((request) => request.rootMessageId === rootMessageId && request.agentId === agentId && request.status === 'sent')
      .flatMap(({ approval }) => approval.recipients.map((recipient) => recipient.agentId));
    return unasked.filter((id) => !allowed.includes(id));
  }

  #isWithinBudget({ agentId, turnId, recipientAgentIds }: Handoff): boolean {
    const { mailbox } = this.#ports;
    const delegation = mailbox.delegationForAgentMessage(agentId, turnId);
    if (delegation.depth > DELEGATION_DEPTH_LIMIT) {
      mailbox.recordDelegationRefusal(delegation, agentId, recipientAgentIds, 'depth');
      throw new Error(sourceText('error.backend.delegationDepth', { limit: DELEGATION_DEPTH_LIMIT }));
    }
    if (!mailbox.admitsAgentWork(turnId, delegation)) throw new DelegationAdmissionError();
    return mailbox.delegatedDeliveryCount(delegation.rootMessageId) + recipientAgentIds.length <= AUTOMATIC_HANDOFFS;
  }

  #sendNow(handoff: Handoff, draftIds: readonly string[]): HandoffResult {
    const { agentId, turnId, replyToMessageId, recipientAgentIds, text, expectsReply, idempotencyKey } = handoff;
    const { mailbox, onSent } = this.#ports;
    const receipt = mailbox.enqueueNow({
      sender: { kind: 'agent', agentId },
      recipientAgentIds,
      text,
      replyToMessageId,
      expectsReply,
      idempotencyKey,
      draftIds,
      sourceTurnId: turnId,
      delegation: this.#replyKind(handoff) === null ? mailbox.delegationForAgentMessage(agentId, turnId) : undefined,
      taskId: mailbox.answerTaskId(agentId, replyToMessageId, recipientAgentIds) ?? undefined,
    });
    onSent(receipt);
    return { status: 'sent', receipt, newlySent: true };
  }

  #ask(handoff: Handoff): HandoffResult {
    const { agentId, turnId, threadId, taskId, recipientAgentIds, text, paths, expectsReply, idempotencyKey } = handoff;
    const { mailbox, agentName } = this.#ports;
    const { rootMessageId, parentMessageId, depth } = mailbox.delegationForAgentMessage(agentId, turnId);
    const createdAt = new Date().toISOString();
    const unasked = this.#unasked(handoff);
    const request: DelegationBudgetRequest = {
      requestId: randomUUID(),
      idempotencyKey,
      rootMessageId,
      parentMessageId,
      agentId,
      threadId,
      turnId,
      taskId,
      status: 'pending',
      paths: [...paths],
      expectsReply: expectsReply === false ? false : undefined,
      approval: {
        rootMessageId,
        recipients: recipientAgentIds.map((id) => ({ agentId: id, name: agentName(id) ?? id })),
        text,
        attachments: paths.map((path) => ({ name: basename(path) })),
        depth,
        automaticUsed: mailbox.delegatedDeliveryCount(rootMessageId),
        ...(unasked.length > 0 && { unasked }),
        status: 'pending',
        createdAt,
        updatedAt: createdAt,
      },
      createdAt,
      updatedAt: createdAt,
    };
    mailbox.saveDelegationBudgetRequest(request);
    return budgetResult(request);
  }

  #sendAllowed(request: DelegationBudgetRequest, draftIds: readonly string[]): void {
    const { rootMessageId, parentMessageId, agentId, approval, turnId, expectsReply, idempotencyKey } = request;
    const { database, mailbox, onSent } = this.#ports;
    try {
      database.transaction(() => {
        const receipt = mailbox.enqueueNow({
          sender: { kind: 'agent', agentId },
          recipientAgentIds: approval.recipients.map((recipient) => recipient.agentId),
          text: approval.text,
          expectsReply,
          idempotencyKey,
          draftIds,
          sourceTurnId: turnId,
          delegation: { rootMessageId, parentMessageId, depth: approval.depth },
        });
        this.#finish({ ...request, receipt }, 'sent');
        database.afterCommit(() => onSent(receipt));
      });
    } catch (failure) {
      if (failure instanceof DelegationAdmissionError) this.#save(request, 'cancelled');
      else this.#finish(request, 'failed', { failureReason: 'recipient', failureName: errorMessage(failure, '') });
    }
  }

  /** The decision, and the message with which the asking agent hears of it. */
  #finish(request: DelegationBudgetRequest, status: 'sent' | 'declined' | 'failed', failure: Failure = {}): void {
    const { database, mailbox, onSent } = this.#ports;
    const { requestId, rootMessageId, parentMessageId, agentId, taskId, approval } = request;
    const resultText = resultTextOf(status, approval, failure);
    database.transaction(() => {
      this.#save({ ...request, resultText, approval: { ...approval, ...failure } }, status);
      const receipt = mailbox.enqueueNow({
        sender: { kind: 'agent', agentId },
        recipientAgentIds: [agentId],
        text: resultText,
        expectsReply: false,
        taskId,
        delegation: { rootMessageId, parentMessageId, depth: approval.depth },
        delegationApprovalResult: { requestId, rootMessageId },
        idempotencyKey: `delegation-budget-result:${requestId}`,
      });
      database.afterCommit(() => onSent(receipt));
    });
  }

  #save(request: DelegationBudgetRequest, status: DelegationBudgetRequest['status']): void {
    const updatedAt = new Date().toISOString();
    const approval = { ...request.approval, status, updatedAt };
    this.#ports.mailbox.saveDelegationBudgetRequest({ ...request, status, approval, updatedAt });
  }
}

const budgetResult = (request: DelegationBudgetRequest): HandoffResult => {
  const { status, receipt } = request;
  if (status === 'sent' && receipt !== undefined) return { status, receipt, newlySent: false };
  if (status === 'declined' || status === 'cancelled' || status === 'failed') return { status, request };
  return { status: 'awaiting_user_approval', request };
};

/** Read by the agent's model, so it stays English. */
const resultTextOf = (
  status: 'sent' | 'declined' | 'failed',
  { recipients }: DelegationBudgetApproval,
  { failureReason, failureName = '' }: Failure,
): string => {
  const message = `Your message to ${recipients.map(({ name }) => name).join(', ')}`;
  if (status === 'sent') return `${message} was allowed and has been sent. Their answers come to you.`;
  if (status === 'declined') return `${message} was not allowed by the person and has not been sent. Go on without it.`;
  const reason = failureReason === 'file' ? `the file ${failureName} could not be attached` : `${failureName} cannot be reached`;
  return `${message} was allowed, but it has not been sent: ${reason}.`;
};
