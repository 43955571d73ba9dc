/*
 * Signs an account in and out and edits it, all on this installation.
 */
import {
  decodeAccountEmail,
  decodeAccountName,
  decodeAccountPicture,
  decodeCentralAuthState,
  decodeEmailCodeVerification,
} from '../central-auth.ts';
import { decodeNothing, event, request } from './endpoint.ts';

/**
 * Every request answers with the full state, so a page needs no second call after a change. An
 * unreadable changed event is made good by asking getState.
 */
const answer = decodeCentralAuthState;

export const authEndpoints = {
  getState: request('plain', 'any', { payload: decodeNothing, answer }),
  retry: request('plain', 'any', { payload: decodeNothing, answer }),
  requestEmailCode: request('plain', 'any', { payload: decodeAccountEmail, answer }),
  verifyEmailCode: request('plain', 'any', { payload: decodeEmailCodeVerification, answer }),
  updateName: request('plain', 'any', { payload: decodeAccountName, answer }),
  updateAvatar: request('plain', 'any', { payload: decodeAccountPicture, answer }),
  logout: request('plain', 'any', { payload: decodeNothing, answer }),
  changed: event('any', decodeCentralAuthState, 'getState'),
} as const;
