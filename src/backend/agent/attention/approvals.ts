import { dirname, sep } from 'node:path';
import { agentProviderDescriptor } from '@tevu/contracts/agent-providers';
import { clipText } from '@tevu/contracts/clip-text';
import type { FileChange } from '@tevu/contracts/file-changes';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { type AgentApproval, type ApprovalMode, isAgentApproval } from '@tevu/contracts/ipc-approvals';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { isBoolean, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { withoutKnownSecrets } from '../../core/logging/without-secrets.ts';
import type { AgentProviderClient, ProgramRequest } from '../../providers/clients/contract.ts';
import { fileChangesOf, readableChanges } from '../turn-steps/file-changes.ts';
import { approvalModeAnswers, changedPaths, type LevelKind, levelKind } from './approval-levels.ts';
import { type ApprovalDecision, type ApprovalRequest, approvalPermissions, approvalReply } from './approval-requests.ts';
import { ForbiddenAttentionAnswer, InactiveAttentionRequest } from './failures.ts';
import { noteRefusal } from './refusals.ts';
import { mayDecideForOwner, type Responder } from './responder.ts';
import { newRequestId, placeOf, programTurn, type WaitingItem, type WaitingItems } from './waiting-items.ts';

export interface WaitingApproval extends WaitingItem {
  readonly kind: 'approval';
  readonly approval: AgentApproval;
  readonly levelKind: LevelKind;
  /** No approval level answers it. */
  readonly alwaysAsks: boolean;
  readonly isOwnerOnly: boolean;
  readonly answer: (decision: ApprovalDecision) => void;
}

export interface ToolApprovalOptions {
  readonly alwaysAsk?: boolean;
  /** Only the owner or an admin of the server decides. */
  readonly ownerOnly?: boolean;
}

export interface ApprovalPorts {
  readonly items: WaitingItems<WaitingItem>;
  readonly conversations: Pick<ConversationRuntime, 'threads' | 'change'>;
  readonly approvalMode: (agentId: string) => ApprovalMode;
  /** Whether the agent may write in its workspace only. */
  readonly workspaceSandboxed: (agentId: string) => boolean;
  readonly pathWithinReach: (agentId: string, path: string) => boolean;
  readonly commandText: (params: unknown) => string | null;
  readonly emitError: (code: string, failure: unknown, agentId?: string) => void;
}

const REJECTION = 'The user declined this request.';
const UNREADABLE = 'Tevu could not show this request to the user.';

const contains = (folder: string, path: string): boolean => path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
/** The innermost folder in which all of the files are. */
const commonFolder = (files: readonly string[]): string | null => {
  let folder = dirname(files[0] ?? '');
  while (!files.every((file) => contains(folder, file))) {
    if (dirname(folder) === folder) return null;
    folder = dirname(folder);
  }
  return files.length === 0 ? null : folder;
};

const fileChangesIn = (kind: ApprovalRequest['kind'], params: unknown): FileChange[] =>
  kind === 'file-change' && isDynamicRecord(params) ? fileChangesOf(params.changes ?? params.fileChanges) : [];

const isApproval = (item: WaitingItem | null): item is WaitingApproval => item?.kind === 'approval';

/** What agents may do only once a person, or the agent's approval level, allows it. */
export class Approvals {
  readonly #ports: ApprovalPorts;

  constructor(ports: ApprovalPorts) {
    this.#ports = ports;
  }

  waiting(): WaitingApproval[] {
    return this.#ports.items.all().filter(isApproval);
  }

  surface(client: AgentProviderClient, request: ProgramRequest, form: ApprovalRequest): void {
    const { method, params } = request;
    const answer = (decision: ApprovalDecision, rejection = REJECTION) =>
      client.respond(request.id, approvalReply(method, params, decision, rejection));
    const approval = this.#read(request, form);
    const asked = levelKind(form.kind, params);
    if (approval !== null && this.#levelAnswers(approval.agentId, asked, client, params)) answer('accept');
    else if (!this.#canShow(approval)) answer('decline', UNREADABLE);
    else if (!this.#ports.items.isRepeat(client, request, approval.turnId)) {
      const rest = { levelKind: asked, alwaysAsks: false, isOwnerOnly: false, answer, withdraw: () => {} };
      this.#add(client, request, approval, rest);
    }
  }

  /** An approval that one of the application's own tools needs before it acts. */
  ofTool(
    client: AgentProviderClient,
    request: ProgramRequest,
    approval: Omit<AgentApproval, 'requestId'>,
    { alwaysAsk = false, ownerOnly = false }: ToolApprovalOptions,
  ): Effect.Effect<ApprovalDecision | 'cancel'> {
    return Effect.callback((resume) => {
      const decide = (decision: ApprovalDecision | 'cancel') => resume(Effect.succeed(decision));
      const alwaysAsks = alwaysAsk || ownerOnly;
      if (!alwaysAsks && this.levelAnswersTool(approval.agentId)) return decide('accept');
      const shown = withoutKnownSecrets({ ...approval, requestId: newRequestId() });
      if (!this.#canShow(shown)) return decide('decline');
      const item = this.#add(client, request, shown, {
        levelKind: 'tool',
        alwaysAsks,
        isOwnerOnly: ownerOnly,
        answer: decide,
        withdraw: () => decide('cancel'),
      });
      return Effect.sync(item.withdraw);
    });
  }

  /** Whether the agent may use tools of servers and of the application without a question. */
  levelAnswersTool(agentId: string): boolean {
    return approvalModeAnswers(this.#ports.approvalMode(agentId), 'tool', !this.#ports.workspaceSandboxed(agentId));
  }

  respond(requestId: RequestId, decision: ApprovalDecision, responder?: Responder): void {
    const { items } = this.#ports;
    const item = items.get(requestId);
    if (!isApproval(item)) throw new InactiveAttentionRequest();
    if (item.isOwnerOnly && !mayDecideForOwner(responder)) throw new ForbiddenAttentionAnswer();
    items.remove(item);
    try {
      item.answer(decision);
    } finally {
      items.goesOn(item);
    }
  }

  /** An agent's level changed: what it grants now need not wait. */
  answerGranted(): void {
    for (const { requestId, agentId, levelKind: kind, alwaysAsks, client, request } of this.waiting()) {
      const isGranted =
        kind === 'tool' ? this.levelAnswersTool(agentId) : this.#levelAnswers(agentId, kind, client, request.params);
      if (alwaysAsks || !isGranted) continue;
      try {
        this.respond(requestId, 'accept');
      } catch (failure) {
        this.#ports.emitError('auto_approval_failed', failure, agentId);
      }
    }
  }

  /** Nobody can allow what is too long to be read. The person learns that it was refused. */
  #canShow(approval: AgentApproval | null): approval is AgentApproval {
    const isReadable = isAgentApproval(approval);
    if (isReadable && !this.#ports.items.isFull(approval.agentId)) return true;
    noteRefusal(this.#ports, approval, isReadable ? 'too-many' : 'unreadable');
    return false;
  }

  #read({ id, params }: ProgramRequest, { kind, isOlderForm }: ApprovalRequest): AgentApproval | null {
    const mayLackTurn = isOlderForm === true || kind === 'file-change';
    const turnId = programTurn(params) ?? (mayLackTurn ? String(id) : null);
    const place = placeOf(this.#ports.conversations, params, turnId);
    if (place === null) return null;
    const text = (key: string): string | null => (isDynamicRecord(params) && isString(params[key]) ? params[key] : null);
    const files = kind === 'file-change' && isDynamicRecord(params) ? changedPaths({ ...params, grantRoot: null }) : [];
    const changes = readableChanges(fileChangesIn(kind, params));
    // A change names its files by itself.
    const reason = [text('reason') ?? [], changes.length === 0 ? files : []].flat().join('\n');
    const shown = withoutKnownSecrets({
      cwd: text('cwd'),
      reason: reason === '' ? null : clipText(reason, INPUT_LIMITS.messageText),
      grantRoot: text('grantRoot') ?? (changes.length === 0 ? commonFolder(files) : null),
      permissions: kind === 'permissions' && !isOlderForm ? approvalPermissions(params) : null,
      ...(changes.length > 0 && { changes }),
    });
    return { ...place, requestId: newRequestId(), kind, command: this.#ports.commandText(params), ...shown };
  }

  #add(
    client: AgentProviderClient,
    request: ProgramRequest,
    approval: AgentApproval,
    { withdraw, ...rest }: Pick<WaitingApproval, 'levelKind' | 'alwaysAsks' | 'isOwnerOnly' | 'answer' | 'withdraw'>,
  ): WaitingApproval {
    const { items } = this.#ports;
    const { requestId, agentId, threadId, turnId } = approval;
    const item: WaitingApproval = {
      ...rest,
      kind: 'approval',
      requestId: String(requestId),
      agentId,
      threadId,
      turnId,
      client,
      request,
      approval,
      withdraw: () => {
        if (items.remove(item)) withdraw();
      },
    };
    items.add(item, { type: 'approval', approval });
    return item;
  }

  #levelAnswers(agentId: string, kind: LevelKind, client: AgentProviderClient, params: unknown): boolean {
    return approvalModeAnswers(this.#ports.approvalMode(agentId), kind, this.#isWithinReach(agentId, kind, client, params));
  }

  #isWithinReach(agentId: string, kind: LevelKind, client: AgentProviderClient, params: unknown): boolean {
    if (!this.#ports.workspaceSandboxed(agentId)) return true;
    const { workspaceEnforcement } = agentProviderDescriptor(client.provider);
    // Only a client that checks each tool, or a program that runs confined as a whole, can tell where a request reaches.
    const canTell = workspaceEnforcement === 'tool-sandbox' || workspaceEnforcement === 'confined-process';
    if (!canTell || !isDynamicRecord(params)) return false;
    if (isBoolean(params.withinReach)) return params.withinReach;
    return kind === 'file-change' && isString(params.grantRoot) && this.#ports.pathWithinReach(agentId, params.grantRoot);
  }
}
