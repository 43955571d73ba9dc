import { createHash } from 'node:crypto';
import { type SchemeKey, schemeOrigin } from '@tevu/contracts/custom-schemes';
import { HTML_PREVIEW_SCRIPT } from '@tevu/contracts/html-preview';

/** A frame whose text stands in its element obeys the policy of the page around it as well. */
const PREVIEW_SCRIPT = `'sha256-${createHash('sha256').update(HTML_PREVIEW_SCRIPT).digest('base64')}'`;

export interface ContentPolicyOptions {
  readonly isPackaged: boolean;
  /** Where the shell carries large bodies. */
  readonly transferOrigin: string;
  /** Services through which computers find each other. */
  readonly signalOrigins: readonly string[];
}

/**
 * What pages of the application may load. It names exact origins: the application's own are web addresses to the browser, so
 * that a protocol alone would open the whole web. Only images may come from any secure address; the main process fetches them.
 */
export const contentPolicy = ({ isPackaged, transferOrigin, signalOrigins }: ContentPolicyOptions): string => {
  const own = (...keys: SchemeKey[]) => keys.map(schemeOrigin);
  const files = own('attachment', 'remoteAttachment');
  const pictures = own('avatar', 'remoteAvatar', 'serverLogo', 'remoteServerLogo');
  const loopback = ['http://127.0.0.1:*', 'http://localhost:*'];
  const inDevelopment = (...sources: string[]) => (isPackaged ? [] : sources);
  const directives: Readonly<Record<string, readonly string[]>> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", PREVIEW_SCRIPT],
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'data:', ...files, ...pictures, 'https:', ...inDevelopment(...loopback)],
    'font-src': ["'self'", 'data:'],
    'media-src': ["'self'", 'blob:', ...files],
    'connect-src': [
      "'self'",
      ...files,
      'ws://127.0.0.1:*',
      transferOrigin,
      ...signalOrigins,
      ...inDevelopment('http://localhost:*', 'ws://localhost:*'),
    ],
    'object-src': ["'none'"],
    'frame-src': ["'self'", ...files, ...own('visual', 'remoteVisual'), ...loopback],
    'base-uri': ["'none'"],
  };
  return Object.entries(directives)
    .map(([name, sources]) => [name, ...sources].join(' '))
    .join('; ');
};

/** Where a self-hosted account service lets computers find each other, if the settings name one. */
export const readSelfHostedSignalOrigin = (accountAddress = '', signalAddress = ''): string | null => {
  if (signalAddress === '') return null;
  if (accountAddress === '') throw new Error('TEVU_REMOTE_SIGNAL_URL needs TEVU_AUTH_API_URL.');
  const url = new URL(signalAddress);
  if (url.protocol !== 'wss:' || url.username || url.password) {
    throw new Error('TEVU_REMOTE_SIGNAL_URL must be a wss: URL without credentials.');
  }
  return url.origin;
};
