import { TevuDatabase } from '../../backend/database/tevu-database.ts';
import type { Application } from '../application.ts';

export const buildDatabase = ({ build, folders, services, teardown }: Application): TevuDatabase => {
  const options = {
    userDataPath: folders.userData,
    defaultSpaceName: services.preferences.language.translate('space.defaultName'),
    appVersion: build.version,
  };
  const database = new TevuDatabase(options, (durationMs) => services.resourceMonitor.recordDatabaseRequest(durationMs));
  teardown.push('database', 'the database', () => database.close());
  return database;
};
