/** Links that lead out of the application or back into it, and the program that opens them. */
import {
  anyText,
  type Decoder,
  decoder,
  list,
  matching,
  nullable,
  type Predicate,
  REFUSED,
  type Rule,
  record,
  type TypeOf,
  variants,
  visible,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { legacyOf } from './legacy-names.ts';
import { isDynamicRecord, isString } from './runtime-values.ts';

const protocolOf = (address: unknown): string | null =>
  isString(address) && URL.canParse(address) ? new URL(address).protocol : null;
export const isWebAddress = (address: unknown): address is string => ['http:', 'https:'].includes(protocolOf(address) ?? '');
/** The address when a person's browser may open it. */
export const safeBrowserUrl = (address: unknown): string | null =>
  isString(address) && (isWebAddress(address) || protocolOf(address) === 'mailto:') ? address : null;

/** The marketplace listing that a plugin link opens. */
export const pluginSlug: Rule<string> = matching(/^[a-z0-9][a-z0-9-]{0,63}$/);
export const isPluginUrl = (value: string): boolean => pluginOf(value) !== null;
const pluginOf = (value: string): string | null => {
  const [, slug] = /^tevu:\/\/plugins\/([^/?#]+)$/.exec(value.trim()) ?? [];
  return pluginSlug.is(slug) ? slug : null;
};
export const parsePluginUrl = (value: string): string => {
  const slug = pluginOf(value);
  if (slug === null) throw new Error('The tevu plugin link is invalid.');
  return slug;
};

/** The path of an application, or a command line whose first word is the program. */
const appPath = where(visible(INPUT_LIMITS.path), (path) => !/\p{Cc}/u.test(path));
export const isExternalLinkAppPath: Predicate<string> = appPath.is;
const target = variants('kind', { default: {}, tevu: {}, app: { path: appPath } });
/** What opens the web links of a chat: the system's browser, this application, or another one. */
export type ExternalLinkTarget = TypeOf<typeof target>;
export const decodeExternalLinkTarget = (value: unknown): ExternalLinkTarget | null => {
  const read = target.read(isDynamicRecord(value) && value.kind === legacyOf('tevu') ? { kind: 'tevu' } : value);
  return read === REFUSED ? null : read;
};

export const decodeExternalLinkPreference: Decoder<{ target: ExternalLinkTarget }> = (value) => {
  const chosen = isDynamicRecord(value) ? decodeExternalLinkTarget(value.target) : null;
  if (chosen === null) throw new Error('Invalid link preference.');
  return { target: chosen };
};
export const decodeExternalLinkFallback: Decoder<{ name: string }> = decoder(record({ name: anyText }), 'Invalid link fallback.');

const browser = record({ name: anyText, path: anyText });
const browsers = record({ defaultBrowser: nullable(browser), browsers: list(browser) });
/** The programs of this computer that can open a web link. */
export interface ExternalLinkBrowsers extends TypeOf<typeof browsers> {}
export const decodeExternalLinkBrowsers: Decoder<ExternalLinkBrowsers> = decoder<ExternalLinkBrowsers>(
  browsers,
  'Invalid browser list.',
);
