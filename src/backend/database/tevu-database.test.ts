import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { temporaryFolder } from '../core/testing/temporary-folder.ts';
import { databasePath, openConnection } from './open-database.ts';
import { migrateTevuDatabase, type UpgradeProgress } from './schema/migrate.ts';
import { LATEST_SCHEMA_VERSION, MIGRATIONS } from './schema/registry.ts';
import { temporaryDatabase } from './testing/temporary-database.ts';
import { TevuDatabase } from './tevu-database.ts';

test('a large database is upgraded while the main loop goes on', async () => {
  const userDataPath = await temporaryFolder();
  const old = openConnection(databasePath(userDataPath));
  migrateTevuDatabase(old, { migrations: MIGRATIONS.slice(0, 1) });
  old.execute(`
    INSERT INTO projection_mailbox_messages (message_id, sender_kind, text, created_at, message_json, last_event_sequence)
    VALUES ('large', 'user', hex(zeroblob(20000000)), '', '{}', 0)
  `);
  old.close();

  const database = new TevuDatabase({ userDataPath });
  onTestFinished(() => database.close());
  const progress: UpgradeProgress[] = [];
  const refused: unknown[] = [];
  const noticed = (step: UpgradeProgress) => {
    progress.push(step);
    try {
      database.connection.row('SELECT 1');
    } catch (failure) {
      refused.push(failure);
    }
  };
  await runCauseEffect(database.initialize(noticed));
  expect(progress.at(0)).toEqual({ step: 'copy' });
  expect(progress.at(1)).toEqual({ step: 'migrate', version: 9, latest: LATEST_SCHEMA_VERSION });
  expect(progress.at(-1)).toEqual({ step: 'check' });
  expect(refused).toHaveLength(progress.length);
  expect(database.connection.row('SELECT max(version) AS version FROM schema_migrations')?.version).toBe(LATEST_SCHEMA_VERSION);
});

test('an old state file is kept as it was before its import', async () => {
  const database = temporaryDatabase();
  const path = join(database.userDataPath, 'mailbox.json');
  writeFileSync(path, 'old');
  await runCauseEffect(database.backupLegacyFile(path));
  expect(readFileSync(join(database.userDataPath, 'legacy-backup-v1', 'mailbox.json'), 'utf8')).toBe('old');
});
