import { connect } from 'node:net';
import { sourceText } from '@tevu/i18n/source-text';

const PROBE_TIMEOUT_MS = 3000;
/** With these no server can be there. */
const UNREACHABLE = ['ECONNREFUSED', 'EHOSTUNREACH', 'ENETUNREACH', 'EHOSTDOWN', 'ENOTFOUND', 'EADDRNOTAVAIL'];

/** The address may be in reach of the proxy alone. */
const usesProxy = ({ hostname, protocol }: URL): boolean => {
  const read = (name: string) => process.env[name.toUpperCase()] || process.env[name] || '';
  const proxy = read(protocol === 'https:' ? 'https_proxy' : 'http_proxy') || read('all_proxy');
  const direct = read('no_proxy')
    .split(/[\s,]+/)
    .map((entry) => entry.replace(/^\*?\.?/, '').toLowerCase());
  const isDirect = read('no_proxy') === '*' || direct.some((host) => host !== '' && `.${hostname}`.endsWith(`.${host}`));
  return proxy !== '' && !isDirect;
};

/**
 * Says at once that nothing answers at an address: the program itself would try again for a minute and a half before it tells. Null
 * when there is a server, or nothing is known. Nothing is sent.
 */
export const customEndpointUnreachable = (
  baseUrl: string,
  { host, name }: { readonly name: string; readonly host: string },
  signal?: AbortSignal,
): Promise<string | null> => {
  const url = URL.canParse(baseUrl) ? new URL(baseUrl) : null;
  if (url === null || usesProxy(url)) return Promise.resolve(null);
  const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
  return new Promise((resolve) => {
    const socket = connect({ host: url.hostname.replace(/^\[|\]$/g, ''), port, timeout: PROBE_TIMEOUT_MS });
    const settle = (detail: string | null) => {
      socket.destroy();
      resolve(detail === null ? null : sourceText('error.provider.customUnreachable', { name, host, detail }));
    };
    socket.once('connect', () => settle(null));
    socket.once('timeout', () => settle('ETIMEDOUT'));
    socket.on('error', ({ code = '' }: NodeJS.ErrnoException) => settle(UNREACHABLE.includes(code) ? code : null));
    signal?.addEventListener('abort', () => settle(null), { once: true });
  });
};
