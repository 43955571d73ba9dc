import { basename } from 'node:path';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { type AttachmentSummary, attachmentMimeTypeForName } from '@tevu/contracts/ipc-attachments';
import { latestTurnAnswer } from '@tevu/contracts/turn-answer';
import { Effect, Result } from 'effect';
import type { ConversationEvent, ConversationRuntime } from '../conversations/conversation-runtime.ts';
import { causeHelpers } from '../core/effect-boundary.ts';
import type { Synchronous } from '../database/connection.ts';
import type { MailboxStore } from '../mailbox/mailbox-store.ts';
import { attachmentSummaryOf } from '../mailbox/views.ts';
import type { AgentFiles, OpenedFile } from './agent-files.ts';
import { answerFilePaths } from './answer-paths.ts';
import { AttachmentFailure, type AttachmentFiles, type FileSource } from './attachment-files.ts';

const { io, rewrap, sync } = causeHelpers(AttachmentFailure);

/** Each answer that names a file keeps a copy of its own. */
const LARGEST_ANSWER_FILE = 26_214_400;

interface Place {
  readonly agentId: string;
  readonly threadId: string;
}
export interface GeneratedAttachmentPorts {
  readonly files: AttachmentFiles;
  readonly agentFiles: Pick<AgentFiles, 'openForAgent'>;
  readonly mailbox: Pick<MailboxStore, 'addGeneratedAttachments' | 'prepareImportedAttachments'>;
  readonly conversations: Pick<ConversationRuntime, 'change' | 'ensureSnapshot'>;
}

/** Puts files that agents make into their chats. */
export class GeneratedAttachments {
  readonly #ports: GeneratedAttachmentPorts;

  constructor(ports: GeneratedAttachmentPorts) {
    this.#ports = ports;
  }

  /**
   * Keeps a copy of each file, then changes the chat and stores the records in one write. When that fails, or `show` throws,
   * nothing of it stays.
   */
  add<Shown>(
    place: Place,
    sources: readonly FileSource[],
    event: ConversationEvent,
    show: (snapshot: ConversationSnapshot, attachments: AttachmentSummary[]) => Synchronous<Shown>,
  ): Effect.Effect<Shown, AttachmentFailure> {
    const { conversations, files, mailbox } = this.#ports;
    const owner = { ownerAgentId: place.agentId, ownerThreadId: place.threadId };
    return Effect.flatMap(files.keepGenerated(sources, owner), (kept) => {
      const store = () =>
        conversations.change(place, event, (snapshot) => {
          mailbox.addGeneratedAttachments(kept);
          return show(snapshot, kept.map(attachmentSummaryOf));
        });
      const removeAll = Effect.forEach(kept, ({ path }) => Effect.ignore(files.removeFile(path)), { discard: true });
      return Effect.tapError(sync(store), () => removeAll);
    });
  }

  /** Prepares a file that an agent sends with a message; answers the id of the draft. */
  readonly prepareForAgent = Effect.fn('GeneratedAttachments.prepareForAgent')(
    { self: this },
    function* (agentId: string, path: string) {
      const { agentFiles, mailbox } = this.#ports;
      const { file, name } = yield* agentFiles.openForAgent(agentId, path);
      const data = [{ file, name, mimeType: attachmentMimeTypeForName(name) }];
      const prepare = rewrap(mailbox.prepareImportedAttachments([], data));
      const [draft] = yield* Effect.ensuring(prepare, Effect.ignore(io(() => file.close())));
      return draft?.id ?? '';
    },
  );

  /** Attaches to the turn's answer the files that it names, as far as the agent may hand them on. */
  readonly attachAnswerFiles = Effect.fn('GeneratedAttachments.attachAnswerFiles')(
    { self: this },
    function* (this: GeneratedAttachments, place: Place & { readonly turnId: string }) {
      const { agentFiles, conversations } = this.#ports;
      const { agentId, threadId, turnId } = place;
      const { messages } = conversations.ensureSnapshot(agentId, threadId);
      const answer = latestTurnAnswer(messages, turnId);
      if (answer === null) return;
      const ofTurn = messages.filter((message) => message.turnId === turnId);
      const attached = new Set(ofTurn.flatMap(({ attachments = [] }) => attachments.map(({ name }) => name)));
      const opened: OpenedFile[] = [];
      const close = io(() => Promise.all(opened.map(({ file }) => file.close())));
      const attach = Effect.gen({ self: this }, function* () {
        for (const path of answerFilePaths(answer.text)) {
          if (opened.length === INPUT_LIMITS.attachments) break;
          if (attached.has(basename(path))) continue;
          const found = yield* Effect.result(agentFiles.openForAgent(agentId, path));
          if (Result.isFailure(found)) continue;
          opened.push(found.success);
        }
        const fitting = opened.filter(
          ({ path, size }, index) =>
            size <= LARGEST_ANSWER_FILE && opened.findIndex((earlier) => earlier.path === path) === index,
        );
        if (fitting.length === 0) return;
        const detail = { turnId, messageId: answer.id, attachmentCount: fitting.length };
        const event = { type: 'response.path-attachments-added', detail };
        yield* this.add(place, fitting, event, (snapshot, attachments) => {
          const shown = snapshot.messages.find(({ id }) => id === answer.id);
          if (shown === undefined) throw new Error('The answer is gone.');
          shown.attachments = [...(shown.attachments ?? []), ...attachments];
        });
      });
      yield* Effect.ensuring(attach, Effect.ignore(close));
    },
  );
}
