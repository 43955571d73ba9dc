/** What every request says of its sender, and how the events connection is opened. */
export const TEAM_HEADERS = {
  protocol: 'X-Tevu-Protocol',
  appVersion: 'X-Tevu-Version',
  /** Joined by commas; absent: none. */
  capabilities: 'X-Tevu-Capabilities',
  /** Set by the host's own peer for members that come over WebRTC. */
  webRtcSession: 'X-Tevu-WebRTC-Session',
} as const;

export const EVENTS_PATH = '/v1/events';
export const EVENTS_SUBPROTOCOL = 'tevu-team-v1';
/** Before the session token, as a second subprotocol. It is never selected. */
export const TOKEN_SUBPROTOCOL = 'tevu-token.';

/** Why a host closes an events connection. After `sessionEnded` a member signs in again; after any other it connects again. */
export const EVENTS_CLOSE = {
  serverStopped: 1001,
  refused: 1008,
  tooLarge: 1009,
  failed: 1011,
  tooSlow: 1013,
  sessionEnded: 4401,
} as const;
