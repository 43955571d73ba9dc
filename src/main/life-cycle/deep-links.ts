import { parsePluginUrl } from '@tevu/contracts/external-links';
import { type InviteLinkOptions, parseInviteUrl } from '@tevu/contracts/invitation-links';

/** A `tevu:` link, which opens the application at a certain place. */
export type DeepLink =
  | { readonly kind: 'invite'; readonly url: string }
  | { readonly kind: 'plugin'; readonly slug: string }
  | { readonly kind: 'mcp-auth'; readonly state: string; readonly code: string }
  | { readonly kind: 'social-auth'; readonly ticket: string };

const LONGEST_TICKET = 200;
/** As long as the longest address that a sign-in page may send back. */
const LONGEST_CODE = 8192;

type Parser = (text: string, options: InviteLinkOptions) => DeepLink | null;

const linkTo = (host: string, text: string): URL | null => {
  const url = URL.canParse(text) ? new URL(text) : null;
  return url?.protocol === 'tevu:' && url.host === host ? url : null;
};
const field = (url: URL | null, name: string, longest: number): string | null => {
  const value = url?.searchParams.get(name) ?? '';
  return value !== '' && value.length <= longest ? value : null;
};

const parsers: readonly Parser[] = [
  (text, options) => {
    parseInviteUrl(text, options);
    return { kind: 'invite', url: text };
  },
  (text) => ({ kind: 'plugin', slug: parsePluginUrl(text) }),
  (text) => {
    const url = linkTo('mcp-auth', text);
    const state = field(url, 'state', LONGEST_CODE);
    const code = field(url, 'code', LONGEST_CODE);
    return state !== null && code !== null ? { kind: 'mcp-auth', state, code } : null;
  },
  (text) => {
    const ticket = field(linkTo('social-auth', text), 'ticket', LONGEST_TICKET);
    return ticket !== null ? { kind: 'social-auth', ticket } : null;
  },
];

/** What the text links to, or null when it is no such link. */
export const parseDeepLink = (text: string, options: InviteLinkOptions = {}): DeepLink | null => {
  for (const parse of parsers) {
    try {
      const link = parse(text, options);
      if (link) return link;
    } catch {
      // the next kind may take it
    }
  }
  return null;
};

/** The last link among a command line's arguments: a person who opened several means the newest. */
export const findDeepLink = (launchArguments: readonly string[], options: InviteLinkOptions = {}): DeepLink | null =>
  launchArguments.map((text) => parseDeepLink(text, options)).findLast((link) => link !== null) ?? null;
