import type { ChatRows } from '../conversations.ts';
import type { AgentMessage } from '../model/agent-message.ts';
import type { AgentProfile } from '../model/agent-profile.ts';
import type { ChatTarget } from '../model/chat-target.ts';

/** One chat as its view needs it, whoever it is with: its rows, and what its host can be asked about them. */
export interface ChatSource {
  readonly target: ChatTarget;
  readonly name: () => string;
  /** The agent whose turns make up the chat; undefined where several agents answer, or none. */
  readonly agentId?: string | undefined;
  readonly chat: ChatRows;
  /** The rows to draw: without the question that waits for its answer, which is drawn apart. */
  readonly rows: () => readonly AgentMessage[];
  /** Who said a row that no person wrote. */
  readonly speakerOf: (row: AgentMessage) => { readonly name: string; readonly agent?: AgentProfile | undefined };

  /** Again, after a failure. */
  readonly load: () => Promise<void>;
  readonly loadOlder: () => Promise<void>;
  readonly loadLatest: () => Promise<void>;
  /** Rejects when the message is gone. */
  readonly loadAround: (messageId: string) => Promise<unknown>;
  readonly loadQuoted: (messageId: string) => Promise<void>;
  /** Null: up to the newest message. */
  readonly markRead: (throughMessageId: string | null) => Promise<void>;
  readonly search: (query: string) => Promise<{ readonly messages: readonly AgentMessage[] }>;
  /** Null takes the person's reaction back. */
  readonly react: (messageId: string, emoji: string | null) => Promise<unknown>;
}
