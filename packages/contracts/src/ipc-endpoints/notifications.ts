/*
 * Reads and sets how this person is notified, and passes on the notification they opened. Every
 * entry names its decoders, so a new one should do the same.
 */
import { boolean, decoder } from '../decoder-kit.ts';
import { decodeNotificationOpenedEvent, decodeTakenNotification } from '../opened-notification.ts';
import { decodeDoNotDisturb, notificationPreference } from '../preferences.ts';
import { decodeNothing, event, request } from './endpoint.ts';

/**
 * Used for the answer of both preference calls and for the payload of the setter, so what can be
 * read can also be written back unchanged.
 */
const decodePreference = decoder(notificationPreference, 'Invalid notification preference.');

/**
 * An opened notification has two ways to arrive, the 'opened' event and the 'takeOpened' request;
 * both are for 'main' alone.
 */
export const notificationsEndpoints = {
  getPreference: request('plain', 'any', { payload: decodeNothing, answer: decodePreference }),
  setPreference: request('plain', 'any', { payload: decodePreference, answer: decodePreference }),
  test: request('plain', 'any', { payload: decodeNothing, answer: decodeNothing }),
  getDoNotDisturb: request('plain', 'any', { payload: decodeNothing, answer: decodeDoNotDisturb }),
  openSettings: request('plain', 'any', { payload: decodeNothing, answer: decodeNothing }),
  setEventSoundPlays: request('plain', 'any', { payload: decoder(boolean, 'Invalid sound choice.'), answer: decodeNothing }),
  /** The one whose click opened the window, which could not hear of it yet. */
  takeOpened: request('plain', 'main', { payload: decodeNothing, answer: decodeTakenNotification }),
  opened: event('main', decodeNotificationOpenedEvent),
} as const;
