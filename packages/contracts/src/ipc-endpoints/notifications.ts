import { boolean, decoder } from '../decoder-kit.ts';
import { decodeNotificationOpenedEvent } from '../opened-notification.ts';
import { notificationPreference } from '../preferences.ts';
import { decodeNothing, event, request } from './endpoint.ts';

const decodePreference = decoder(notificationPreference, 'Invalid notification preference.');

export const notificationsEndpoints = {
  getPreference: request('plain', 'any', { payload: decodeNothing, answer: decodePreference }),
  setPreference: request('plain', 'any', { payload: decodePreference, answer: decodePreference }),
  test: request('plain', 'any', { payload: decodeNothing, answer: decodeNothing }),
  getDoNotDisturb: request('plain', 'any'),
  openSettings: request('plain', 'any'),
  setEventSoundPlays: request('plain', 'any', { payload: decoder(boolean, 'Invalid sound choice.'), answer: decodeNothing }),
  opened: event('main', decodeNotificationOpenedEvent),
} as const;
