import { TevuDatabase } from '../../backend/database/tevu-database.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly database: TevuDatabase;
  }
}

export const builders = {
  database: ({ build, folders, services, teardown }) => {
    const options = {
      userDataPath: folders.userData,
      defaultSpaceName: services.preferences.language.translate('space.defaultName'),
      appVersion: build.version,
    };
    const database = new TevuDatabase(options, (durationMs) => services.resourceMonitor.recordDatabaseRequest(durationMs));
    teardown.push('database', 'the database', () => database.close());
    return database;
  },
} satisfies Builders;
