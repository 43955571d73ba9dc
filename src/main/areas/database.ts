import { createTevuLogger } from '../../backend/core/logger.ts';
import { TevuDatabase } from '../../backend/database/tevu-database.ts';
import type { Application, Builders } from '../application.ts';

const logger = createTevuLogger('database');

declare module '../application.ts' {
  interface Services {
    readonly database: TevuDatabase;
  }
}

export const builders = {
  database: (application) => {
    const { build, folders, services, teardown } = application;
    const options = {
      userDataPath: folders.userData,
      defaultSpaceName: services.preferences.language.translate('space.defaultName'),
      appVersion: build.version,
    };
    const database = new TevuDatabase(options, {
      onRequest: (durationMs) => services.resourceMonitor.recordDatabaseRequest(durationMs),
      onDamage: () => void tellOfDamage(application).catch((failure) => logger.error('Nobody could be told.', failure)),
    });
    teardown.push('database', 'the database', () => database.close());
    return database;
  },
} satisfies Builders;

/** Reading goes on, so that the person can still look up what they need before they quit. */
const tellOfDamage = async ({ desktop, folders, services, shutDown }: Application): Promise<void> => {
  logger.error('The database is damaged, so nothing is written any more.', { folder: folders.userData });
  const { mainWindow, messageBoxes, shell } = await desktop;
  if (shell.isHeadless) return;
  // A window that opens later would hide the message.
  const window = await mainWindow.ensure();
  const { translate } = services.preferences.language;
  const answer = await messageBoxes.ask({
    title: translate('startup.damagedTitle'),
    detail: translate('startup.damagedBody', { folder: folders.userData }),
    buttons: [translate('common.close'), translate('menu.trayQuit')],
    over: window.normalBounds,
  });
  if (answer === 1) await shutDown.quit();
};
