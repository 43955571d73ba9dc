import type { Connection } from '../../connection.ts';
import { compactConversationHistory, compactMailboxHistory } from '../history-compaction.ts';
import { PROVIDER_SESSIONS_INDEX, providerSessionsTable, widenProviderSessionsCheck } from '../provider-sessions-table.ts';
import type { SchemaMigration } from '../schema-migration.ts';
import { hasColumn, rebuildTable } from '../table-changes.ts';

const BASELINE_PROVIDERS = ['codex', 'claude', 'grok'];

const reactionsTable = (name: string): string => `
  CREATE TABLE IF NOT EXISTS ${name} (
    -- The agent whose chat holds the message.
    agent_id TEXT NOT NULL,
    message_id TEXT NOT NULL,
    emoji TEXT NOT NULL,
    actor_kind TEXT NOT NULL CHECK (actor_kind IN ('user', 'bot')),
    -- Empty for a person.
    actor_bot_id TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL,
    PRIMARY KEY (agent_id, message_id, actor_kind, actor_bot_id)
  );
`;

const BASELINE_TABLES = `
  CREATE TABLE IF NOT EXISTS schema_migrations (
    version INTEGER PRIMARY KEY,
    -- One time for everything that one start applied. Usage counts from the row of version 15.
    applied_at TEXT NOT NULL
  );

  CREATE TABLE IF NOT EXISTS orchestration_events (
    -- Revisions and read marks are made of it, so a number never comes back after its event was deleted.
    sequence INTEGER PRIMARY KEY AUTOINCREMENT,
    event_id TEXT NOT NULL,
    command_id TEXT NOT NULL,
    aggregate_type TEXT NOT NULL,
    aggregate_id TEXT NOT NULL,
    event_type TEXT NOT NULL,
    occurred_at TEXT NOT NULL,
    payload_json TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS events_command ON orchestration_events (command_id);
  CREATE INDEX IF NOT EXISTS events_aggregate ON orchestration_events (aggregate_type, aggregate_id, sequence);

  CREATE TABLE IF NOT EXISTS orchestration_command_receipts (
    command_id TEXT PRIMARY KEY NOT NULL,
    accepted_at TEXT NOT NULL,
    -- 0: the command appended no event itself.
    first_sequence INTEGER NOT NULL,
    last_sequence INTEGER NOT NULL,
    result_json TEXT NOT NULL
  );

  -- Every roster write replaces all rows, so no foreign key and no delete trigger may name this table.
  CREATE TABLE IF NOT EXISTS projection_agents (
    agent_id TEXT PRIMARY KEY NOT NULL,
    thread_id TEXT,
    model TEXT NOT NULL,
    updated_at TEXT,
    sort_order INTEGER NOT NULL,
    agent_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS projection_threads (
    thread_id TEXT PRIMARY KEY NOT NULL,
    -- The agent that runs the thread.
    agent_id TEXT NOT NULL,
    title TEXT NOT NULL,
    active_turn_id TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    -- The conversation's revision.
    last_event_sequence INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS threads_agent ON projection_threads (agent_id);

  CREATE TABLE IF NOT EXISTS projection_thread_messages (
    thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
    message_id TEXT NOT NULL,
    -- Null or empty: written outside a turn.
    turn_id TEXT,
    author TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'completed',
    item_type TEXT,
    created_at TEXT NOT NULL,
    -- Order of storing within the thread.
    ordinal INTEGER NOT NULL,
    message_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL,
    PRIMARY KEY (thread_id, message_id)
  );
  CREATE INDEX IF NOT EXISTS thread_messages_time
    ON projection_thread_messages (thread_id, created_at, ordinal, message_id);
  CREATE INDEX IF NOT EXISTS thread_messages_turn ON projection_thread_messages (thread_id, turn_id);

  -- The key begins with the turn: a thread is only ever searched for running turns.
  CREATE TABLE IF NOT EXISTS projection_turns (
    turn_id TEXT NOT NULL,
    thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
    -- No reference: session rows are replaced while a replay still needs the id.
    provider_session_id TEXT,
    status TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL,
    PRIMARY KEY (turn_id, thread_id)
  );
  CREATE INDEX IF NOT EXISTS turns_running ON projection_turns (thread_id) WHERE status = 'running';

  CREATE TABLE IF NOT EXISTS projection_thread_activities (
    activity_id TEXT PRIMARY KEY NOT NULL,
    thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
    activity_type TEXT NOT NULL,
    payload_json TEXT NOT NULL,
    created_at TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS thread_activities_event ON projection_thread_activities (thread_id, last_event_sequence);

  ${providerSessionsTable('projection_provider_sessions', BASELINE_PROVIDERS)}
  ${PROVIDER_SESSIONS_INDEX}

  CREATE TABLE IF NOT EXISTS projection_thread_reads (
    thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
    member_id TEXT NOT NULL,
    -- Null: nothing read yet.
    through_message_id TEXT,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (thread_id, member_id)
  );
  CREATE INDEX IF NOT EXISTS thread_reads_member ON projection_thread_reads (member_id);

  CREATE TABLE IF NOT EXISTS projection_thread_read_baselines (
    thread_id TEXT PRIMARY KEY NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
    -- Whatever existed at the upgrade to version 8 counts as read.
    through_message_id TEXT,
    initialized_at TEXT NOT NULL
  );

  -- The mailbox lives in memory and is written back in any order, so its tables refer to nothing.
  CREATE TABLE IF NOT EXISTS projection_mailbox_messages (
    message_id TEXT PRIMARY KEY NOT NULL,
    sender_kind TEXT NOT NULL,
    sender_agent_id TEXT,
    text TEXT NOT NULL,
    reply_to_message_id TEXT,
    created_at TEXT NOT NULL,
    -- The truth; the columns beside it serve searches.
    message_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS projection_deliveries (
    delivery_id TEXT PRIMARY KEY NOT NULL,
    message_id TEXT NOT NULL,
    recipient_agent_id TEXT NOT NULL,
    status TEXT NOT NULL,
    turn_id TEXT,
    error TEXT,
    created_at TEXT NOT NULL,
    -- The truth; the columns beside it serve searches.
    delivery_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS deliveries_message ON projection_deliveries (message_id);
  CREATE INDEX IF NOT EXISTS deliveries_turn ON projection_deliveries (recipient_agent_id, turn_id);

  ${reactionsTable('projection_reactions')}

  -- One attachment can belong to several records: a delete must compare the whole key.
  CREATE TABLE IF NOT EXISTS projection_attachments (
    -- mailbox-message, draft, generated or thread-message.
    owner_kind TEXT NOT NULL,
    -- The message; for a draft or generated file the record itself; "thread:message" in a conversation.
    owner_id TEXT NOT NULL,
    attachment_id TEXT NOT NULL,
    name TEXT NOT NULL,
    created_at TEXT NOT NULL,
    metadata_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL,
    PRIMARY KEY (owner_kind, owner_id, attachment_id)
  );
  CREATE INDEX IF NOT EXISTS attachments_placement ON projection_attachments (owner_kind, attachment_id);
  CREATE INDEX IF NOT EXISTS attachments_recent ON projection_attachments (owner_kind, created_at, attachment_id);

  CREATE TABLE IF NOT EXISTS projection_queue_state (
    -- A paused agent, or "mailbox:metadata" for the row with the idempotency keys.
    agent_id TEXT PRIMARY KEY NOT NULL,
    paused INTEGER NOT NULL,
    metadata_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS file_deletion_outbox (
    id TEXT PRIMARY KEY NOT NULL,
    path TEXT NOT NULL,
    event_type TEXT NOT NULL,
    created_at TEXT NOT NULL,
    attempts INTEGER NOT NULL DEFAULT 0,
    last_error TEXT
  );
  CREATE INDEX IF NOT EXISTS file_deletion_outbox_time ON file_deletion_outbox (created_at);

  CREATE TABLE IF NOT EXISTS projection_direct_threads (
    -- Derived from the two members, who are kept in sorted order.
    thread_id TEXT PRIMARY KEY NOT NULL,
    member_a_id TEXT NOT NULL,
    member_b_id TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    last_message_id TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL,
    UNIQUE (member_a_id, member_b_id)
  );
  CREATE INDEX IF NOT EXISTS direct_threads_second ON projection_direct_threads (member_b_id);

  CREATE TABLE IF NOT EXISTS projection_direct_messages (
    -- Chosen by the sending client.
    message_id TEXT PRIMARY KEY NOT NULL,
    thread_id TEXT NOT NULL REFERENCES projection_direct_threads (thread_id) ON DELETE CASCADE,
    sender_member_id TEXT NOT NULL,
    recipient_member_id TEXT NOT NULL,
    text TEXT NOT NULL,
    created_at TEXT NOT NULL,
    message_json TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS direct_messages_order
    ON projection_direct_messages (thread_id, last_event_sequence, message_id);

  CREATE TABLE IF NOT EXISTS projection_direct_reads (
    thread_id TEXT NOT NULL REFERENCES projection_direct_threads (thread_id) ON DELETE CASCADE,
    member_id TEXT NOT NULL,
    last_read_sequence INTEGER NOT NULL,
    updated_at TEXT NOT NULL,
    PRIMARY KEY (thread_id, member_id)
  );

  CREATE TABLE IF NOT EXISTS projection_agent_memories (
    -- Named by the search index, so VACUUM must not renumber it.
    row_id INTEGER PRIMARY KEY,
    memory_id TEXT NOT NULL UNIQUE,
    agent_id TEXT NOT NULL,
    text TEXT NOT NULL,
    -- What duplicates are found by; keeps upper and lower case.
    normalized_text TEXT NOT NULL,
    origin TEXT NOT NULL,
    source_turn_id TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    UNIQUE (agent_id, normalized_text)
  );
  CREATE INDEX IF NOT EXISTS agent_memories_recent ON projection_agent_memories (agent_id, updated_at);
`;

/**
 * Agents and channels keep their routines alike. The tables are projection_agent_routines, projection_routine_triggers and
 * projection_routine_runs; projection_channel_routines, projection_channel_routine_triggers and projection_channel_routine_runs.
 */
const routineTables = (owner: 'agent' | 'channel', prefix: '' | 'channel_', handle: string): string => `
  CREATE TABLE IF NOT EXISTS projection_${owner}_routines (
    routine_id TEXT PRIMARY KEY NOT NULL,
    ${owner}_id TEXT NOT NULL,
    name TEXT NOT NULL,
    instruction TEXT NOT NULL,
    active INTEGER NOT NULL,
    timezone TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS ${owner}_routines_owner ON projection_${owner}_routines (${owner}_id);

  CREATE TABLE IF NOT EXISTS projection_${prefix}routine_triggers (
    trigger_id TEXT PRIMARY KEY NOT NULL,
    routine_id TEXT NOT NULL REFERENCES projection_${owner}_routines (routine_id) ON DELETE CASCADE,
    schedule_json TEXT NOT NULL,
    next_run_at TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS ${prefix}routine_triggers_due ON projection_${prefix}routine_triggers (next_run_at, trigger_id);
  CREATE INDEX IF NOT EXISTS ${prefix}routine_triggers_routine ON projection_${prefix}routine_triggers (routine_id);

  -- A run outlives its routine.
  CREATE TABLE IF NOT EXISTS projection_${prefix}routine_runs (
    run_id TEXT PRIMARY KEY NOT NULL,
    routine_id TEXT NOT NULL,
    ${owner}_id TEXT NOT NULL,
    trigger_id TEXT,
    run_kind TEXT NOT NULL,
    scheduled_for TEXT NOT NULL,
    routine_name TEXT NOT NULL,
    instruction TEXT NOT NULL,
    ${handle} TEXT,
    status TEXT NOT NULL,
    error TEXT,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    last_event_sequence INTEGER NOT NULL,
    UNIQUE (trigger_id, scheduled_for)
  );
  CREATE INDEX IF NOT EXISTS ${prefix}routine_runs_recent ON projection_${prefix}routine_runs (routine_id, created_at, run_id);
  CREATE INDEX IF NOT EXISTS ${prefix}routine_runs_handle ON projection_${prefix}routine_runs (${handle});
  CREATE INDEX IF NOT EXISTS ${prefix}routine_runs_open
    ON projection_${prefix}routine_runs (${owner}_id) WHERE status IN ('queued', 'running', 'needs-attention');
`;

/** Every database of an older build passes through here: it keeps the tables that it has and gets the missing ones. */
export const baseline: SchemaMigration = {
  version: 8,
  up: (connection, migratedAt) => {
    connection.execute(BASELINE_TABLES);
    connection.execute(routineTables('agent', '', 'delivery_id'));
    connection.execute(routineTables('channel', 'channel_', 'request_message_id'));
    markEverythingRead(connection, migratedAt);
    compactConversationHistory(connection);
    compactMailboxHistory(connection);
    widenProviderSessionsCheck(connection, 'grok', BASELINE_PROVIDERS, 'projection_provider_sessions_v7');
    giveReactionsActors(connection);
  },
};

const markEverythingRead = (connection: Connection, migratedAt: string): void => {
  connection.run(
    `INSERT INTO projection_thread_read_baselines (thread_id, through_message_id, initialized_at)
     SELECT thread_id,
       (SELECT message_id FROM projection_thread_messages AS message WHERE message.thread_id = thread.thread_id
        ORDER BY created_at DESC, ordinal DESC, message_id DESC LIMIT 1),
       ?
     FROM projection_threads AS thread
     WHERE thread_id NOT IN (SELECT thread_id FROM projection_thread_read_baselines)`,
    migratedAt,
  );
  for (const member of ['member_a_id', 'member_b_id']) {
    connection.run(
      `INSERT INTO projection_direct_reads (thread_id, member_id, last_read_sequence, updated_at)
       SELECT thread_id, ${member}, last_event_sequence, ? FROM projection_direct_threads AS thread
       WHERE NOT EXISTS (SELECT 1 FROM projection_direct_reads AS mark
         WHERE mark.thread_id = thread.thread_id AND mark.member_id = thread.${member})`,
      migratedAt,
    );
  }
};

/** Until then every reaction was a person's. */
const giveReactionsActors = (connection: Connection): void => {
  if (hasColumn(connection, 'projection_reactions', 'actor_kind')) return;
  rebuildTable(connection, {
    table: 'projection_reactions',
    staging: 'projection_reactions_v8',
    definition: reactionsTable,
    rows: `SELECT agent_id, message_id, emoji, 'user', '', updated_at, last_event_sequence FROM projection_reactions`,
  });
};
