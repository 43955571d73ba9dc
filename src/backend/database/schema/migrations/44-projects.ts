import type { SchemaMigration } from '../schema-migration.ts';

/** Projects that members of the team share. */
export const projects: SchemaMigration = {
  version: 44,
  tables: `
    CREATE TABLE IF NOT EXISTS projects (
      project_id TEXT PRIMARY KEY NOT NULL,
      name TEXT NOT NULL,
      space_id TEXT NOT NULL REFERENCES spaces (id),
      -- When it cannot be read, the strictest policy holds.
      exec_policy_json TEXT NOT NULL,
      -- Of this record; event_rev counts file changes.
      rev INTEGER NOT NULL DEFAULT 1,
      event_rev INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );

    CREATE TABLE IF NOT EXISTS project_members (
      project_id TEXT NOT NULL REFERENCES projects (project_id) ON DELETE CASCADE,
      member_id TEXT NOT NULL,
      role TEXT NOT NULL,
      can_run INTEGER NOT NULL,
      position INTEGER NOT NULL,
      PRIMARY KEY (project_id, member_id)
    );
    CREATE INDEX IF NOT EXISTS project_members_member ON project_members (member_id);

    CREATE TABLE IF NOT EXISTS project_folders (
      project_id TEXT NOT NULL REFERENCES projects (project_id) ON DELETE CASCADE,
      folder_id TEXT NOT NULL,
      -- Real path on this computer.
      path TEXT NOT NULL,
      label TEXT NOT NULL,
      position INTEGER NOT NULL,
      PRIMARY KEY (project_id, folder_id),
      UNIQUE (project_id, path)
    );
  `,
};
