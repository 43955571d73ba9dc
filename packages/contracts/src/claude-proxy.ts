/** Claude accounts that may reach their service through a proxy only. */
import { providerAccountId } from './agents.ts';
import {
  boolean,
  count,
  either,
  integer,
  list,
  literal,
  matching,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  text,
  when,
  where,
} from './decoder-kit.ts';
import { isString } from './runtime-values.ts';

// The proxy's address. Scheme, port, credentials and path have fields of their own.

const isIpv6 = (host: string): boolean =>
  /^(?:[0-9a-f:.]+|\[[0-9a-f:.]+\])$/i.test(host) && URL.canParse(`http://${host.startsWith('[') ? host : `[${host}]`}/`);
/**
 * Accepts four decimal parts of 0 to 255 without leading zeros: "0" and "255" fit, "010" and "256"
 * do not. Fewer or more than four parts are refused, so the short forms that some programs read as
 * an address do not pass.
 */
const isIpv4 = (host: string): boolean => {
  const parts = host.split('.');
  return parts.length === 4 && parts.every((part) => /^(?:0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255);
};
/**
 * Each label between the dots has 1 to 63 letters, digits or hyphens, with a hyphen inside only.
 * Two dots in a row or a dot at the end leave an empty label, which the pattern refuses.
 */
const isHostName = (host: string): boolean =>
  host.split('.').every((label) => label.length <= 63 && /^[A-Za-z0-9](?:[A-Za-z0-9-]*[A-Za-z0-9])?$/.test(label));
/**
 * The characters of the value choose the one check that judges it, and a value that fails this
 * check gets no second chance with another. All forms share the bound of 253 characters.
 */
export const isClaudeProxyHost = (value: unknown): value is string => {
  if (!isString(value) || value.length === 0 || value.length > 253) return false;
  // A colon settles for IPv6 before anything else is tried. A host name with a port behind it also
  // lands here and is refused, as its letters or its form do not make an IPv6 address.
  if (value.includes(':')) return isIpv6(value);
  // Digits alone make a valid label, so four numbers above 255 would pass as a host name. Whatever
  // consists of digits and dots must therefore hold as IPv4.
  return /^[\d.]+$/.test(value) ? isIpv4(value) : isHostName(value);
};

/**
 * Refuses control characters anywhere in the value, such as a tab, a line break or DEL. An empty
 * value passes this condition, so a rule that needs some text adds its own, as `replaced` does.
 */
const credential = (maximum: number): Rule<string> =>
  where(text(maximum), (value) => ![...value].some((letter) => letter < ' ' || letter === '\u007f'));
/** SOCKS5 tells the length of a user name and of a password in one byte. */
export const isClaudeSocks5CredentialLength = (value: string): boolean => new TextEncoder().encode(value).length <= 255;

export const CLAUDE_PROXY_TYPES = ['http', 'https', 'socks5'] as const;
/**
 * The user name must not hold a colon: HTTP Basic authentication joins name and password with one,
 * and the first colon ends the name.
 */
const endpoint = strictRecord({
  type: oneOf(CLAUDE_PROXY_TYPES),
  host: when(isClaudeProxyHost),
  port: integer(1, 65_535),
  /** Empty without credentials. */
  username: where(credential(256), (name) => !name.includes(':')),
});
export interface ClaudeProxyEndpoint extends TypeOf<typeof endpoint> {}
/**
 * The bound for SOCKS5 counts bytes of UTF-8, not characters: a name of 200 "é" has 400 bytes and
 * is refused. The check stands outside the record because it needs the type and the name together.
 */
export const claudeProxyEndpoint: Rule<ClaudeProxyEndpoint> = where(
  endpoint as Rule<ClaudeProxyEndpoint>,
  ({ type, username }) => type !== 'socks5' || isClaudeSocks5CredentialLength(username),
);
export const isClaudeProxyEndpoint: Predicate<ClaudeProxyEndpoint> = claudeProxyEndpoint.is;

// Requests.

const routeKey = { accountId: providerAccountId, expectedRevision: count };
const checkInput = record(routeKey);
/** The revision against which a change was made. */
export interface CheckClaudeProxyInput extends TypeOf<typeof checkInput> {}
export const isCheckClaudeProxyInput: Predicate<CheckClaudeProxyInput> = checkInput.is;

const cleared = strictRecord({ action: literal('clear') });
const kept = strictRecord({ action: literal('keep') });
/**
 * An empty password is refused here because removal has an action of its own, "clear".
 */
const replaced = strictRecord({
  action: literal('replace'),
  value: where(credential(4096), (password) => password !== ''),
});
export type ClaudeProxyPassword = TypeOf<typeof cleared | typeof kept | typeof replaced>;

/**
 * A direct route has no proxy to sign in to, so its endpoint is null and "clear" is the one
 * password action that fits.
 */
const direct = record({ ...routeKey, mode: literal('direct'), endpoint: literal(null), password: cleared });
/**
 * The fields are checked one by one first; the condition then judges whether the password action
 * suits the proxy's type and user name.
 */
const required = where(
  record({ ...routeKey, mode: literal('required'), endpoint: claudeProxyEndpoint, password: either(cleared, kept, replaced) }),
  ({ endpoint: proxy, password }) => {
    const isSocks5 = proxy.type === 'socks5';
    // A new password needs a user name to go with it. Its own rule allows up to 4096, so for
    // SOCKS5 the limit of 255 bytes is applied here.
    if (password.action === 'replace')
      return proxy.username !== '' && (!isSocks5 || isClaudeSocks5CredentialLength(password.value));
    // "keep" passes with each type, as the request does not show what is stored. "clear" leaves a
    // user name without a password: HTTP and HTTPS proxies may have that, while SOCKS5 then needs
    // an empty name.
    return password.action === 'keep' || !isSocks5 || proxy.username === '';
  },
);
export type SetClaudeProxyInput = TypeOf<typeof direct | typeof required>;
/**
 * The literal `mode` differs between the two rules, so a request can match one of them at most.
 */
export const isSetClaudeProxyInput: Predicate<SetClaudeProxyInput> = either(direct, required).is;

const attemptId = matching(/^[A-Za-z0-9-]{1,128}$/);
export const isClaudeProxyAttemptId: Predicate<string> = attemptId.is;

export interface CreateClaudeProxyAccountInput {
  endpoint: ClaudeProxyEndpoint;
  /**
   * A new account has no stored password yet, so there is nothing to keep.
   */
  password: Exclude<ClaudeProxyPassword, { action: 'keep' }>;
  /** A repeat shares the account that is being made. */
  attemptId: string;
}
const creationKeys = strictRecord({ endpoint: claudeProxyEndpoint, password: either(cleared, replaced), attemptId });
/**
 * Checks the creation's own keys, then hands endpoint and password to `required`, so that the
 * pairing rules are written once. A SOCKS5 endpoint with a user name and "clear" is refused here
 * just as in a change. The account id and the revision only fill the shape; both must stay valid
 * for `routeKey`, or each creation would be refused. `creationKeys` has to come first, since the
 * rest reads fields of `value`.
 */
export const isCreateClaudeProxyAccountInput = (value: unknown): value is CreateClaudeProxyAccountInput =>
  creationKeys.is(value) &&
  required.is({
    accountId: 'default',
    expectedRevision: 0,
    mode: 'required',
    endpoint: value.endpoint,
    password: value.password,
  });

const signIn = record({ ...routeKey, attemptId });
export interface ClaudeProxySignInInput extends TypeOf<typeof signIn> {}
const claudeProxySignIn: Rule<ClaudeProxySignInInput> = signIn;
export const isClaudeProxySignInInput: Predicate<ClaudeProxySignInInput> = signIn.is;

/** "show" brings the isolated sign-in window to the front, "paste" hands it a link that the person copied. */
const signInWindow = record({ attempt: claudeProxySignIn, action: oneOf(['show', 'paste']) });
export interface ClaudeProxySignInWindowInput extends TypeOf<typeof signInWindow> {}
export const isClaudeProxySignInWindowInput: Predicate<ClaudeProxySignInWindowInput> = signInWindow.is;

/**
 * Visible ASCII characters only, from "!" to "~". A space or a line break that came along with a
 * copied code makes it invalid, so it has to be trimmed before this check.
 */
const signInCode = matching(/^[!-~]{1,4096}$/);
export const isClaudeSignInCode: Predicate<string> = signInCode.is;
const submitCode = record({ attempt: claudeProxySignIn, code: signInCode });
export interface SubmitClaudeProxySignInCodeInput extends TypeOf<typeof submitCode> {}
export const isSubmitClaudeProxySignInCodeInput: Predicate<SubmitClaudeProxySignInCodeInput> = submitCode.is;

// Failures.

export const CLAUDE_PROXY_FAILURES = [
  'invalid-upstream',
  'proxy-connect-failed',
  'proxy-auth-required',
  'proxy-system-tunnel',
  'proxy-physical-route-unverified',
  'provider-tls-failed',
  'provider-probe-failed',
  'secret-unavailable',
  'timeout',
  'cancelled',
  'unsupported',
] as const;
export type ClaudeProxyFailure = (typeof CLAUDE_PROXY_FAILURES)[number];
const failure = oneOf(CLAUDE_PROXY_FAILURES);
export const isClaudeProxyFailure: Predicate<ClaudeProxyFailure> = failure.is;
/** Why a SOCKS5 proxy refused the connection: its rules, or the type of the address. */
export const CLAUDE_PROXY_SOCKS_REFUSALS = ['ruleset', 'address-type'] as const;
export type ClaudeProxySocksRefusal = (typeof CLAUDE_PROXY_SOCKS_REFUSALS)[number];
const socksRefusal = oneOf(CLAUDE_PROXY_SOCKS_REFUSALS);

/** The steps of a connection, in their order. */
export const CLAUDE_PROXY_TEST_STAGES = ['connect', 'handshake', 'authentication', 'tunnel', 'tls', 'response'] as const;
const testPassed = strictRecord({ ok: literal(true), latencyMs: count });
/**
 * A SOCKS5 proxy refuses in its answer to the connect request, which follows the authentication. A
 * reason for the refusal thus fits only the stage "tunnel" with "proxy-connect-failed"; with the
 * stage left out it is refused too.
 */
const testFailed = where(
  strictRecord({
    ok: literal(false),
    failure,
    stage: optional(oneOf(CLAUDE_PROXY_TEST_STAGES)),
    socksRefusal: optional(socksRefusal),
  }),
  (result) => result.socksRefusal === undefined || (result.stage === 'tunnel' && result.failure === 'proxy-connect-failed'),
);
export type ClaudeProxyTestResult = TypeOf<typeof testPassed | typeof testFailed>;
export const isClaudeProxyTestResult: Predicate<ClaudeProxyTestResult> = either(testPassed, testFailed).is;

// The state of every account's route.

const admissionId = matching(/^[A-Za-z0-9-]{1,128}$/);
/** Proof that a send was made for the route as it stands: a changed route refuses it. */
const admission = strictRecord({ accountId: providerAccountId, revision: count, admissionId });
export interface ClaudeProxyAdmission extends TypeOf<typeof admission> {}
export const claudeProxyAdmission: Rule<ClaudeProxyAdmission> = admission;
export const isClaudeProxyAdmission: Predicate<ClaudeProxyAdmission> = admission.is;

const CLAUDE_PROXY_ROUTE_STATUSES = [
  'direct',
  'ready',
  'checking',
  'unconfirmed',
  'sign-in-required',
  'blocked',
  'unsupported',
] as const;
/**
 * Checks each field by itself; which values may stand together is decided in `claudeProxyRoute`.
 * Of the password it tells only whether there is one.
 */
const routeRecord = strictRecord({
  accountId: providerAccountId,
  revision: count,
  mode: oneOf(['direct', 'required']),
  status: oneOf(CLAUDE_PROXY_ROUTE_STATUSES),
  endpoint: nullable(claudeProxyEndpoint),
  hasPassword: boolean,
  latencyMs: nullable(count),
  admissionId: nullable(admissionId),
  failure: optional(failure),
  socksRefusal: optional(socksRefusal),
});
export interface ClaudeProxyRoute extends TypeOf<typeof routeRecord> {}

const fitsItsStatus = (route: ClaudeProxyRoute): boolean => {
  const isBare = route.endpoint === null && !route.hasPassword && route.latencyMs === null;
  // An admission id is there exactly when the route is ready: a ready route without one is as
  // wrong as a blocked route with one.
  if ((route.admissionId !== null) !== (route.status === 'ready')) return false;
  if (route.mode === 'direct') return route.status === 'direct' && isBare;
  // A required route names its proxy. Only a blocked one may lack it, and then it must have
  // neither password nor latency: "checking" with a null endpoint is refused.
  return route.status !== 'direct' && (route.endpoint !== null || (route.status === 'blocked' && isBare));
};
const claudeProxyRoute: Rule<ClaudeProxyRoute> = where(routeRecord as Rule<ClaudeProxyRoute>, (route) => {
  // The reverse is not demanded: a blocked route may come without a failure.
  if (route.failure !== undefined && route.status !== 'blocked' && route.status !== 'unsupported') return false;
  // The endpoint of a blocked route can be null, which counts here as no SOCKS5 proxy.
  const mayRefuse = route.status === 'blocked' && route.failure === 'proxy-connect-failed' && route.endpoint?.type === 'socks5';
  return (route.socksRefusal === undefined || mayRefuse) && fitsItsStatus(route);
});

export const CLAUDE_PROXY_SUMMARY_STATUSES = [
  'unconfirmed',
  'checking',
  'no-accounts',
  'sign-in-required',
  'proxied',
  'direct',
  'mixed-outage',
  'outage',
] as const;
/** The own sign-in, nine added accounts and the key account. */
const CLAUDE_PROXY_ROUTES = 11;
const snapshot = strictRecord({
  /** Whether all routes are listed; a plain member sees the summary alone. */
  complete: boolean,
  routes: list(claudeProxyRoute, CLAUDE_PROXY_ROUTES, { distinct: (route) => route.accountId }),
  summary: optional(oneOf(CLAUDE_PROXY_SUMMARY_STATUSES)),
});
export interface ClaudeProxySnapshot extends TypeOf<typeof snapshot> {}
/**
 * A summary stands in for the routes and never beside them. With `complete` false and no routes,
 * "direct" is accepted; with `complete` true the same summary is refused, even if the list is
 * empty.
 */
export const claudeProxySnapshot: Rule<ClaudeProxySnapshot> = where(
  snapshot as Rule<ClaudeProxySnapshot>,
  ({ complete, routes, summary }) => summary === undefined || (!complete && routes.length === 0),
);
export const isClaudeProxySnapshot: Predicate<ClaudeProxySnapshot> = claudeProxySnapshot.is;
