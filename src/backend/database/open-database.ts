import { closeSync, existsSync, mkdirSync, openSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { createTevuLogger } from '../core/logger.ts';
import { Connection } from './connection.ts';
import { migrateTevuDatabase, type UpgradeProgress } from './schema/migrate.ts';
import { DamagedDatabaseError, explainStorageFailure } from './storage-failures.ts';
import { copyBeforeUpgrade } from './upgrade-copy.ts';

const logger = createTevuLogger('database');

export interface DatabaseOptions {
  /** The folder that holds `tevu.db`. */
  readonly userDataPath: string;
  /** Name of the space that a new database begins with; English when absent. */
  readonly defaultSpaceName?: string;
  /** Names the copies that are taken before upgrades. */
  readonly appVersion?: string;
}

export const databasePath = (userDataPath: string): string => join(userDataPath, 'tevu.db');

const SETTINGS = `
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  PRAGMA foreign_keys = ON;
  -- In KiB. Queues and chats read their newest rows from all over the file, at every change.
  PRAGMA cache_size = -32000;
  -- An erased memory must leave the file.
  PRAGMA secure_delete = ON;
  -- In pages. A thread moves them into the file before there are so many; doing it here would stop the main loop.
  PRAGMA wal_autocheckpoint = 10000;
`;

/** A connection with the settings that the main database needs, whatever its schema. */
export const openConnection = (path: string): Connection => {
  // SQLite gives the files beside it the rights of this one.
  closeSync(openSync(path, 'a', 0o600));
  const database = new DatabaseSync(path, { timeout: 5000 });
  database.exec(SETTINGS);
  return new Connection(database, (failure) => logger.error('Undoing a failed write went wrong.', failure));
};

/** What an installation has only after its database had been opened. */
const SIGNS_OF_USE = ['local-account.json', 'context-states.json', 'unsettled-agents', 'backups'];

/** The next opening checks the file, as after a crash. */
export const demandCheck = (path: string): void => closeSync(openSync(`${path}-wal`, 'a', 0o600));

/** Opens the file and brings it to the schema of this build. */
export const openDatabase = (options: DatabaseOptions, onProgress?: (progress: UpgradeProgress) => void): Connection => {
  const { userDataPath, defaultSpaceName, appVersion = 'unknown' } = options;
  const path = databasePath(userDataPath);
  const backupsPath = join(userDataPath, 'backups');
  mkdirSync(userDataPath, { recursive: true, mode: 0o700 });
  // An empty file is a new database to SQLite. A disk that was full, or failed, can leave one in place of the chats.
  const isEmptied = statSync(path, { throwIfNoEntry: false })?.size === 0;
  if (isEmptied && SIGNS_OF_USE.some((name) => existsSync(join(userDataPath, name)))) throw new DamagedDatabaseError();
  // The last connection removes this file when it closes.
  const closedCleanly = !existsSync(`${path}-wal`);
  let opened: Connection | null = null;
  try {
    const connection = openConnection(path);
    opened = connection;
    migrateTevuDatabase(connection, {
      defaultSpaceName,
      closedCleanly,
      onProgress,
      beforeUpgrade: (fromVersion) => copyBeforeUpgrade(connection, { databasePath: path, backupsPath, fromVersion, appVersion }),
    });
    return connection;
  } catch (failure) {
    if (opened !== null) {
      opened.close();
      demandCheck(path);
    }
    throw explainStorageFailure(failure, path);
  }
};
