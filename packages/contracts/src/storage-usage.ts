/** How much disk the application's data takes on the machine of a host. No path on disk is ever part of it. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  identifier,
  list,
  listing,
  merged,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { attachmentSummary } from './ipc-attachments.ts';

export const STORAGE_LIMITS = { agents: 100, conversations: 2000, files: 5000, title: 160 } as const;
export const STORAGE_SCOPES = ['host', 'agent', 'conversation'] as const;
export const STORAGE_CATEGORIES = [
  'chats',
  'attachments',
  'workspaces',
  'browser',
  'runtimes',
  'caches',
  'logs',
  'other',
] as const;
export type StorageCategory = (typeof STORAGE_CATEGORIES)[number];

const request = record({
  scope: oneOf(STORAGE_SCOPES),
  agentId: optional(identifier),
  conversationId: optional(identifier),
  /** Scans again, whatever is kept. */
  force: optional(boolean),
});
export interface GetStorageUsageInput extends TypeOf<typeof request> {}
export const parseGetStorageUsageInput: Decoder<GetStorageUsageInput> = decoder(
  where<GetStorageUsageInput>(
    request,
    ({ scope, agentId, conversationId }) =>
      (scope !== 'agent' || agentId !== undefined) && (scope !== 'conversation' || conversationId !== undefined),
  ),
  'Invalid storage request.',
);
export const parseDeleteStoredFileInput: Decoder<{ fileId: string }> = decoder(
  record({ fileId: identifier }),
  'Invalid stored file request.',
);
/** The categories that a team's admins may clear from afar. */
export const parseClearStorageInput: Decoder<{ category: 'caches' | 'logs' }> = decoder(
  record({ category: oneOf(['caches', 'logs']) }),
  'Invalid storage category.',
);

const title = text(STORAGE_LIMITS.title);
const category = record({ category: oneOf(STORAGE_CATEGORIES), bytes: count, removable: boolean });
export interface StorageCategoryRow extends TypeOf<typeof category> {}
/** Workspace, files and conversations of an agent together. */
const agent = record({ agentId: identifier, bytes: count, fileCount: count, conversationCount: count });
export interface AgentStorageRow extends TypeOf<typeof agent> {}
const conversation = record({
  id: identifier,
  title,
  agentId: text(128),
  bytes: count,
  fileCount: count,
  messageCount: count,
});
export interface ConversationStorageRow extends TypeOf<typeof conversation> {}

const place = record({
  source: oneOf(['attachment', 'generated']),
  agentId: nullable(identifier),
  /** Where the file was first shown. */
  conversation: nullable(record({ id: identifier, title })),
  messageId: nullable(identifier),
  createdAt: anyText,
  /** "missing": its record remains, the file is gone. */
  status: oneOf(['available', 'missing']),
  deletable: boolean,
});
const file = merged(attachmentSummary, place);
export interface StoredFileRow extends TypeOf<typeof file> {}

const usage = record({
  scope: oneOf(STORAGE_SCOPES),
  agentId: nullable(text(128)),
  conversationId: nullable(text(128)),
  scannedAt: anyText,
  freeBytes: nullable(count),
  breakdown: list<StorageCategoryRow>(category, STORAGE_CATEGORIES.length, { distinct: (row) => row.category }),
  agents: listing<AgentStorageRow>(agent, 'storage of an agent', STORAGE_LIMITS.agents),
  conversations: listing<ConversationStorageRow>(conversation, 'storage of a chat', STORAGE_LIMITS.conversations),
  files: listing<StoredFileRow>(file, 'stored file', STORAGE_LIMITS.files),
  /** The report does not cover everything that is stored. */
  truncated: boolean,
});
export interface StorageUsage extends TypeOf<typeof usage> {}
export const storageUsage: Rule<StorageUsage> = usage;
export const decodeStorageUsage: Decoder<StorageUsage> = decoder(storageUsage, 'Invalid storage usage.');
