import { TevuDatabase } from '../../backend/database/tevu-database.ts';
import type { Application } from '../application.ts';

export const buildDatabase = ({ build, folders, teardown }: Application): TevuDatabase => {
  const database = new TevuDatabase({
    userDataPath: folders.userData,
    appVersion: build.version,
  });
  teardown.push('database', 'the database', () => database.close());
  return database;
};
