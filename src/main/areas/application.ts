import type { Application } from '../application.ts';
import { appHandlers } from '../ipc/app-handlers.ts';

/** What pages ask of the application itself. */
export const register = (application: Application): void => {
  application.door.register('app', appHandlers(application));
};
