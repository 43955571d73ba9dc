/** Password managers and GitHub accounts that are connected to a host, in the one form that the connector panels draw. */
import {
  anyText,
  boolean,
  type Decoder,
  decoder,
  list,
  nullable,
  number,
  oneOf,
  type Predicate,
  REFUSED,
  type Rule,
  record,
  type TypeOf,
} from './decoder-kit.ts';

/**
 * Makes a parser that answers null for a value that the rule refuses. The comparison is with
 * `REFUSED` itself, so a result such as false, 0 or an empty text would come through unchanged.
 */
const orNull =
  <T>(rule: Rule<T>) =>
  (value: unknown): T | null => {
    const read = rule.read(value);
    return read === REFUSED ? null : read;
  };

export const BITWARDEN_CONNECTOR_URL_LIMIT = 2048;
export const BITWARDEN_CONNECTOR_PASSWORD_LIMIT = 1024;
const bitwarden = record({
  connected: boolean,
  connecting: boolean,
  serverUrl: nullable(anyText),
  error: nullable(anyText),
});
export interface BitwardenConnectorStatus extends TypeOf<typeof bitwarden> {}
export const bitwardenConnectorStatus: Rule<BitwardenConnectorStatus> = bitwarden;
export const decodeBitwardenConnectorStatus: Decoder<BitwardenConnectorStatus> = decoder(
  bitwardenConnectorStatus,
  'Invalid Bitwarden connector response.',
);

/**
 * The state is read as plain text, because a fixed list would refuse the whole response, server
 * address and error included, for one unknown word.
 */
const hostBitwarden = decoder(
  record({ state: anyText, serverUrl: nullable(anyText), error: nullable(anyText) }),
  'Invalid Bitwarden connector response.',
);
/** A state that only a newer host knows reads as neither connected nor connecting. */
export const decodeHostBitwardenConnectorStatus: Decoder<BitwardenConnectorStatus> = (value) => {
  // The one word becomes two flags, of which one at most is true: "connecting" gives false and
  // true, an unknown word gives false twice. Address and error are passed on in each case.
  const { state, serverUrl, error } = hostBitwarden(value);
  return { connected: state === 'connected', connecting: state === 'connecting', serverUrl, error };
};

export const ONEPASSWORD_CLI_STATES = ['checking', 'installing', 'ready', 'missing'] as const;
export const isOnePasswordCliState: Predicate<(typeof ONEPASSWORD_CLI_STATES)[number]> = oneOf(ONEPASSWORD_CLI_STATES).is;
export const ONEPASSWORD_CONNECTOR_STATES = ['disconnected', 'connecting', 'connected', 'choose-account'] as const;
export type OnePasswordConnectorState = (typeof ONEPASSWORD_CONNECTOR_STATES)[number];
export const isOnePasswordConnectorState: Predicate<OnePasswordConnectorState> = oneOf(ONEPASSWORD_CONNECTOR_STATES).is;

const account = record({ id: anyText, label: anyText });
export interface OnePasswordAccount extends TypeOf<typeof account> {}
export const parseOnePasswordAccount: (value: unknown) => OnePasswordAccount | null = orNull<OnePasswordAccount>(account);
const setup = record({
  cli: oneOf(ONEPASSWORD_CLI_STATES),
  cliVersion: nullable(anyText),
  /** This computer can install the program itself. */
  canInstall: boolean,
  appIntegration: nullable(boolean),
});
export interface OnePasswordSetup extends TypeOf<typeof setup> {}
export const parseOnePasswordSetup: (value: unknown) => OnePasswordSetup | null = orNull<OnePasswordSetup>(setup);
const onePassword = record({
  state: oneOf(ONEPASSWORD_CONNECTOR_STATES),
  setup: setup as Rule<OnePasswordSetup>,
  accounts: list<OnePasswordAccount>(account),
  vaultNames: list(anyText),
  loginCount: nullable(number),
  error: nullable(anyText),
});
export interface OnePasswordConnectorStatus extends TypeOf<typeof onePassword> {}
export const parseOnePasswordConnectorStatus: (value: unknown) => OnePasswordConnectorStatus | null =
  orNull<OnePasswordConnectorStatus>(onePassword);

/**
 * Also the base that `decodeHostOnePasswordConnectorStatus` spreads into its results. A spread
 * copies the top level only, so `setup` and `accounts` are the same objects in each result;
 * changing them in place would change this constant and the other results with it.
 */
export const DISCONNECTED_ONEPASSWORD_CONNECTOR: OnePasswordConnectorStatus = {
  state: 'disconnected',
  setup: { cli: 'checking', cliVersion: null, canInstall: false, appIntegration: null },
  accounts: [],
  vaultNames: [],
  loginCount: null,
  error: null,
};

const hostOnePassword = decoder(
  record({ state: anyText, vaultNames: list(anyText), loginCount: nullable(number), error: nullable(anyText) }),
  'Invalid 1Password connector response.',
);
/** A host signs in with a service token alone, so it has neither setup steps nor accounts to choose from. */
export const decodeHostOnePasswordConnectorStatus: Decoder<OnePasswordConnectorStatus> = (value) => {
  const { state, vaultNames, loginCount, error } = hostOnePassword(value);
  // Only a connected host's vault names and login count are taken over. The comparison also
  // narrows the plain text to the literal that the result type asks for.
  if (state === 'connected') return { ...DISCONNECTED_ONEPASSWORD_CONNECTOR, state, vaultNames, loginCount, error };
  // Vault names and count fall back to the empty list and null, even if the host sent some.
  // "choose-account" becomes "disconnected" like an unknown word, since there are no accounts here
  // to choose from. The error is kept, so a failed connection can still be explained.
  return { ...DISCONNECTED_ONEPASSWORD_CONNECTOR, state: state === 'connecting' ? state : 'disconnected', error };
};

/** "pending": a sign-in waits for the person to type its code on GitHub's page. */
export const GITHUB_CONNECTOR_STATES = ['disconnected', 'pending', 'connected', 'expired'] as const;
/**
 * Plain fields rather than a finished record, so that the two status records can share them. A
 * field added here is checked in both.
 */
const githubFields = {
  /** The application has a GitHub app to sign in with. */
  available: boolean,
  state: oneOf(GITHUB_CONNECTOR_STATES),
  login: nullable(anyText),
  avatarUrl: nullable(anyText),
  userCode: nullable(anyText),
  verificationUri: nullable(anyText),
  error: nullable(anyText),
};
const github = record(githubFields);
export interface GitHubConnectorStatus extends TypeOf<typeof github> {}
export const parseGitHubConnectorStatus: (value: unknown) => GitHubConnectorStatus | null = orNull<GitHubConnectorStatus>(github);
/**
 * Adds two addresses to the shared fields. They have no place in `GitHubConnectorStatus`, so code
 * that needs them must use the host parser.
 */
const hostGithub = record({ ...githubFields, installUrl: nullable(anyText), revokeUrl: nullable(anyText) });
export interface HostGitHubConnectorStatus extends TypeOf<typeof hostGithub> {}
export const parseHostGitHubConnectorStatus: (value: unknown) => HostGitHubConnectorStatus | null =
  orNull<HostGitHubConnectorStatus>(hostGithub);
/** `total` counts every repository that the connection reaches, listed or not. */
const repositories = record({ repositories: list(record({ fullName: anyText, private: boolean })), total: number });
export interface GitHubConnectorRepositories extends TypeOf<typeof repositories> {}
/**
 * Nothing compares `total` with the length of the list: 2 repositories with a total of 30 are a
 * valid answer.
 */
export const parseGitHubConnectorRepositories: (value: unknown) => GitHubConnectorRepositories | null =
  orNull<GitHubConnectorRepositories>(repositories);
