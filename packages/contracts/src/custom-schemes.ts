/**
 * What pages load lies at made-up web origins, one for each kind of thing, which exist in the application's own browser only.
 * Whole origins are compared, never a protocol: to a page, the rest of the web looks just the same.
 */
const HOSTS = {
  /** The application's pages. */
  app: 'app',
  /** Files of messages, agent pictures, server logos and visual replies: of this computer, and of joined servers. */
  attachment: 'attachment',
  remoteAttachment: 'remote-attachment',
  avatar: 'avatar',
  remoteAvatar: 'remote-avatar',
  serverLogo: 'server-logo',
  remoteServerLogo: 'remote-server-logo',
  visual: 'visual',
  remoteVisual: 'remote-visual',
} as const;
export type SchemeKey = keyof typeof HOSTS;

export const schemeOrigin = (key: SchemeKey): string => `https://${HOSTS[key]}.tevu-app.internal`;

/** Ids belong into the path, encoded: a host has no capital letters and little room. */
export const schemeAddress = (key: SchemeKey, path: string): string => `${schemeOrigin(key)}/${path}`;

export const isSchemeAddress = (key: SchemeKey, address: string): boolean =>
  URL.canParse(address) && new URL(address).origin === schemeOrigin(key);
