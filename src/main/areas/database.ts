import { TevuDatabase } from '../../backend/database/tevu-database.ts';
import type { Application } from '../application.ts';

export const buildDatabase = ({ build, folders, services, teardown }: Application): TevuDatabase => {
  const database = new TevuDatabase({
    userDataPath: folders.userData,
    defaultSpaceName: services.preferences.language.translate('space.defaultName'),
    appVersion: build.version,
  });
  teardown.push('database', 'the database', () => database.close());
  return database;
};
