/** A page of the agent's browser that needs the person: to take over, or to type a secret that no agent may see. */
import {
  type Decoder,
  decoder,
  filled,
  flag,
  identifier,
  integer,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  requestId,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { isHttpsUrl } from './runtime-values.ts';

/** An https address that is its own origin, written as a browser writes it. */
const secureOrigin = where(text(2048), (value) => isHttpsUrl(value) && new URL(value).origin === value);

export const BROWSER_SECRET_METHODS = ['password', 'otp', 'authenticator'] as const;
const secret = record({
  method: oneOf(BROWSER_SECRET_METHODS),
  digits: integer(4, 12),
  origin: secureOrigin,
  requiresReload: flag,
});
export interface BrowserSecretRequest extends TypeOf<typeof secret> {}
export const browserSecretRequest: Rule<BrowserSecretRequest> = secret;
export const isBrowserSecretRequest: Predicate<BrowserSecretRequest> = secret.is;

/** The site would not accept a sign-in from the host's network address. */
export const BROWSER_TAKEOVER_REASONS = ['sign-in-blocked'] as const;
const takeover = record({
  requestId,
  agentId: identifier,
  threadId: identifier,
  turnId: identifier,
  tabId: identifier,
  secret: optional(browserSecretRequest),
  reason: optional(oneOf(BROWSER_TAKEOVER_REASONS)),
});
export interface BrowserTakeoverRequest extends TypeOf<typeof takeover> {}
export const browserTakeoverRequest: Rule<BrowserTakeoverRequest> = takeover;
export const isBrowserTakeoverRequest: Predicate<BrowserTakeoverRequest> = takeover.is;

const asked = { requestId, agentId: identifier };
const submitted = { ...asked, secret: filled(4096) };
const response = variants('decision', { cancel: asked, takeover: asked, submit: submitted });
/** Leave out whatever a refused answer holds: it may be the secret. */
const REFUSAL = 'Invalid secure authentication response.';
/** The answer of a team member. */
export type BrowserSecretResponse = TypeOf<typeof response>;
export const parseBrowserSecretResponse: Decoder<BrowserSecretResponse> = decoder(response, REFUSAL);

const savable = { ...asked, saveToVault: flag };
const localResponse = where(
  variants('decision', { cancel: savable, takeover: savable, submit: { ...submitted, saveToVault: flag } }),
  (answer) => answer.decision === 'submit' || answer.saveToVault === undefined,
);
/** The answer of this computer's person, who may also keep the secret in the vault. */
export type LocalBrowserSecretResponse = TypeOf<typeof localResponse>;
export const parseLocalBrowserSecretResponse: Decoder<LocalBrowserSecretResponse> = decoder(localResponse, REFUSAL);
