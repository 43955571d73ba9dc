/*
 * Creates the log of file changes in a project, the stored results of operations, the leases on
 * paths and the agents listed for each member. All four tables refer to the project with a
 * cascade, so their rows go with it.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * Events are numbered within their project, so two projects can both have a rev 1. A lease row
 * holds its path even after expires_at has passed, so it has to be removed or taken over before
 * the same path can get a new lease.
 */
export const projectFiles: SchemaMigration = {
  version: 55,
  tables: `
    CREATE TABLE IF NOT EXISTS project_events (
      project_id TEXT NOT NULL REFERENCES projects (project_id) ON DELETE CASCADE,
      rev INTEGER NOT NULL,
      at TEXT NOT NULL,
      folder_id TEXT NOT NULL,
      path TEXT NOT NULL,
      from_path TEXT,
      kind TEXT NOT NULL,
      size INTEGER,
      sha256 TEXT,
      actor_member_id TEXT,
      actor_agent TEXT,
      exec_id TEXT,
      PRIMARY KEY (project_id, rev)
    );

    CREATE TABLE IF NOT EXISTS project_operations (
      operation_id TEXT PRIMARY KEY NOT NULL,
      project_id TEXT NOT NULL REFERENCES projects (project_id) ON DELETE CASCADE,
      actor_member_id TEXT NOT NULL,
      -- What a repeat of the operation answers.
      result_json TEXT NOT NULL,
      at TEXT NOT NULL
    );

    CREATE TABLE IF NOT EXISTS project_leases (
      lease_id TEXT PRIMARY KEY NOT NULL,
      project_id TEXT NOT NULL REFERENCES projects (project_id) ON DELETE CASCADE,
      folder_id TEXT NOT NULL,
      path TEXT NOT NULL,
      member_id TEXT NOT NULL,
      expires_at TEXT NOT NULL,
      UNIQUE (project_id, folder_id, path)
    );

    CREATE TABLE IF NOT EXISTS project_agents (
      project_id TEXT NOT NULL REFERENCES projects (project_id) ON DELETE CASCADE,
      member_id TEXT NOT NULL,
      agent_id TEXT NOT NULL,
      PRIMARY KEY (project_id, member_id, agent_id)
    );
  `,
};
