/** Links that let a person join a team's server, and the addresses at which such a server may be reached. */
import { filled, identifier, type Rule } from './decoder-kit.ts';
import { isString } from './runtime-values.ts';

/** This computer, or one of a private network: only there may traffic go unencrypted. */
export const isDevelopmentHost = (hostname: string): boolean => {
  if (hostname === 'localhost' || hostname === '127.0.0.1') return true;
  const parts = hostname.split('.');
  // A leading zero makes an octal number for address parsers: 010.0.0.1 is the public 8.0.0.1.
  if (parts.length !== 4 || !parts.every((part) => /^(?:0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255)) return false;
  const [first, second] = parts.map(Number) as [number, number];
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168);
};

export interface InviteLinkOptions {
  /** Takes plain http on localhost, with an explicit port. */
  readonly allowLocalDevelopmentApiUrl?: boolean;
  /** The origin of the account service in use, through which its hosts are reached. */
  readonly selfHostedApiOrigin?: string | null;
}

const QUICK_TUNNEL_HOST = /^[a-z0-9]+(?:-[a-z0-9]+)+\.trycloudflare\.com$/;

export const isValidRemoteApiUrl = (value: unknown, options: InviteLinkOptions = {}): value is string => {
  if (!isString(value) || !URL.canParse(value)) return false;
  const url = new URL(value);
  if (url.username || url.password || url.pathname !== '/' || url.search || url.hash) return false;
  if (options.selfHostedApiOrigin && url.origin === options.selfHostedApiOrigin) return true;
  if (url.protocol === 'http:')
    return options.allowLocalDevelopmentApiUrl === true && url.hostname === 'localhost' && url.port !== '';
  return url.protocol === 'https:' && url.port === '' && QUICK_TUNNEL_HOST.test(url.hostname);
};

export interface InviteLink {
  apiUrl: string;
  serverId: string;
  /** Of the server's device key: the member compares it before trusting the server. */
  fingerprint: string;
  token: string;
}

const FIELDS = ['api', 'server', 'fingerprint', 'invite'];
const secretText: Rule<string> = filled(256);

export const parseInviteUrl = (value: string, options: InviteLinkOptions = {}): InviteLink => {
  if (!URL.canParse(value)) throw new Error('Enter a valid tevu invitation link.');
  const url = new URL(value);
  const fields = [...url.searchParams];
  const link: InviteLink = {
    apiUrl: url.searchParams.get('api') ?? '',
    serverId: url.searchParams.get('server') ?? '',
    fingerprint: url.searchParams.get('fingerprint') ?? '',
    token: url.searchParams.get('invite') ?? '',
  };
  const isInvitation =
    url.protocol === 'tevu:' &&
    url.host === 'join' &&
    (url.pathname === '' || url.pathname === '/') &&
    !url.username &&
    !url.password &&
    !url.hash &&
    fields.every(([name], place) => FIELDS.includes(name) && fields.findIndex(([other]) => other === name) === place);
  const isUsable =
    isValidRemoteApiUrl(link.apiUrl, options) &&
    identifier.is(link.serverId) &&
    secretText.is(link.fingerprint) &&
    secretText.is(link.token);
  if (!isInvitation || !isUsable) throw new Error('The tevu invitation link is invalid.');
  return link;
};
