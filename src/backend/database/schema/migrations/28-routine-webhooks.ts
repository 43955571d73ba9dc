import type { SchemaMigration } from '../schema-migration.ts';

/** projection_routine_webhooks and projection_channel_routine_webhooks. */
const webhooksTable = (owner: 'agent' | 'channel', prefix: '' | 'channel_'): string => `
    CREATE TABLE IF NOT EXISTS projection_${prefix}routine_webhooks (
      routine_id TEXT PRIMARY KEY NOT NULL REFERENCES projection_${owner}_routines (routine_id) ON DELETE CASCADE,
      route_id TEXT NOT NULL UNIQUE,
      event_type TEXT,
      filters_json TEXT NOT NULL CHECK (json_valid(filters_json)),
      secret_ciphertext TEXT NOT NULL,
      url TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      last_event_sequence INTEGER NOT NULL
    );
`;

export const routineWebhooks: SchemaMigration = {
  version: 28,
  tables: `
    ${webhooksTable('agent', '')}
    ${webhooksTable('channel', 'channel_')}

    -- Routes that must not be served outside this computer any longer.
    CREATE TABLE IF NOT EXISTS projection_webhook_route_revocations (
      route_id TEXT PRIMARY KEY NOT NULL,
      created_at TEXT NOT NULL
    );

    CREATE TABLE IF NOT EXISTS projection_webhook_receipts (
      receipt_id TEXT PRIMARY KEY NOT NULL,
      owner_kind TEXT NOT NULL CHECK (owner_kind IN ('agent', 'channel')),
      routine_id TEXT NOT NULL,
      -- The sender's id.
      delivery_id TEXT NOT NULL,
      event_type TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('started', 'ignored')),
      reason TEXT CHECK (reason IS NULL OR reason IN ('event-type', 'filter', 'inactive')),
      run_id TEXT,
      received_at TEXT NOT NULL,
      UNIQUE (owner_kind, routine_id, delivery_id)
    );
    CREATE INDEX IF NOT EXISTS webhook_receipts_recent
      ON projection_webhook_receipts (owner_kind, routine_id, received_at DESC, receipt_id);
    CREATE INDEX IF NOT EXISTS webhook_receipts_received ON projection_webhook_receipts (received_at);
  `,
};
