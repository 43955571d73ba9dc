import { boolean, decoder } from '../decoder-kit.ts';
import { decodeNotificationOpenedEvent, decodeTakenNotification } from '../opened-notification.ts';
import { decodeDoNotDisturb, decodeNotificationPreference } from '../preferences.ts';
import { decodeNothing, event, request } from './endpoint.ts';

export const notificationsEndpoints = {
  getPreference: request('plain', 'any', { payload: decodeNothing, answer: decodeNotificationPreference }),
  setPreference: request('plain', 'any', { payload: decodeNotificationPreference, answer: decodeNotificationPreference }),
  test: request('plain', 'any', { payload: decodeNothing, answer: decodeNothing }),
  getDoNotDisturb: request('plain', 'any', { payload: decodeNothing, answer: decodeDoNotDisturb }),
  openSettings: request('plain', 'any', { payload: decodeNothing, answer: decodeNothing }),
  setEventSoundPlays: request('plain', 'any', { payload: decoder(boolean, 'Invalid event sound.'), answer: decodeNothing }),
  /** The one whose click opened the window, which could not hear of it yet. */
  takeOpened: request('plain', 'main', { payload: decodeNothing, answer: decodeTakenNotification }),
  opened: event('main', decodeNotificationOpenedEvent),
} as const;
