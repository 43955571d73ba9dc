import type { SchemaMigration } from '../schema-migration.ts';

export const browserProfiles: SchemaMigration = {
  version: 30,
  tables: `
    CREATE TABLE IF NOT EXISTS browser_profiles (
      profile_id TEXT PRIMARY KEY NOT NULL,
      name TEXT NOT NULL,
      hue INTEGER NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
  `,
};
