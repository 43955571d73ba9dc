import type { Connection } from '../connection.ts';
import { rebuildTable, tableDefinition } from './table-changes.ts';

export const providerSessionsTable = (name: string, providers: readonly string[]): string => `
  CREATE TABLE IF NOT EXISTS ${name} (
    id TEXT PRIMARY KEY NOT NULL,
    thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
    provider TEXT NOT NULL CHECK (provider IN (${providers.map((provider) => `'${provider}'`).join(', ')})),
    -- The agent program's own id.
    external_session_id TEXT NOT NULL,
    model TEXT NOT NULL,
    effort TEXT NOT NULL,
    state TEXT NOT NULL CHECK (state IN ('active', 'inactive', 'failed')),
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    resume_cursor TEXT,
    last_event_sequence INTEGER NOT NULL,
    UNIQUE (provider, external_session_id)
  );
`;

export const PROVIDER_SESSIONS_INDEX = `
  CREATE INDEX IF NOT EXISTS provider_sessions_thread ON projection_provider_sessions (thread_id, provider, state);
`;

/** Lets the table hold sessions of further agent programs, unless it admits the newest of them already. */
export const widenProviderSessionsCheck = (
  connection: Connection,
  newest: string,
  providers: readonly string[],
  staging: string,
): void => {
  if (tableDefinition(connection, 'projection_provider_sessions').includes(`'${newest}'`)) return;
  rebuildTable(connection, {
    table: 'projection_provider_sessions',
    staging,
    definition: (name) => providerSessionsTable(name, providers),
    rows: `
      SELECT id, thread_id, provider, external_session_id, model, effort, state, created_at, updated_at, resume_cursor,
        last_event_sequence
      FROM projection_provider_sessions`,
  });
  connection.execute(PROVIDER_SESSIONS_INDEX);
};
