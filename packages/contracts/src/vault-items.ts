/** What the lists of a password vault show. No list ever holds a secret: one is revealed at a time, to who asks for it. */
import {
  anyText,
  boolean,
  type Decoder,
  decoder,
  finite,
  list,
  matching,
  nullable,
  oneOf,
  optional,
  REFUSED,
  type Rule,
  type TypeOf,
  variants,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

export const VAULT_API_KEY_LIMIT = 8192;
export const VAULT_PASSWORD_LIMIT = 1024;
export const VAULT_NOTES_LIMIT = 4000;
/** The name of an API key is the name of its environment variable. */
export const API_KEY_NAME_PATTERN = /^[A-Z_][A-Z0-9_]{0,63}$/;
export const VAULT_CARD_BRANDS = ['visa', 'mastercard', 'amex', 'discover', 'diners', 'jcb', 'unionpay', 'maestro'] as const;
export type VaultCardBrand = (typeof VAULT_CARD_BRANDS)[number];

export const VAULT_SECRET_KEYS = ['password', 'number', 'securityCode', 'key'] as const;
const withoutSecrets = <T>(rule: Rule<T>): Rule<T> => {
  const isClean = (value: unknown): boolean => isDynamicRecord(value) && !VAULT_SECRET_KEYS.some((key) => key in value);
  return {
    is: (value): value is T => isClean(value) && rule.is(value),
    read: (value) => (isClean(value) ? rule.read(value) : REFUSED),
  };
};

/** `addedBy` names the agent that saved the item. */
const head = { id: anyText, addedBy: optional(anyText) };
const item = variants('kind', {
  login: { ...head, website: anyText, username: anyText, notes: anyText, hasPassword: boolean },
  card: {
    ...head,
    label: anyText,
    nameOnCard: anyText,
    brand: nullable(oneOf(VAULT_CARD_BRANDS)),
    last4: matching(/^\d{4}$/),
    expMonth: finite,
    expYear: finite,
    billingContactId: nullable(anyText),
    /** The sites on which the owner let agents fill in the card. */
    fillSites: list(anyText),
  },
  contact: {
    ...head,
    label: anyText,
    fullName: anyText,
    address: anyText,
    address2: anyText,
    city: anyText,
    region: anyText,
    postalCode: anyText,
    country: anyText,
    phone: anyText,
    email: anyText,
  },
  apiKey: { ...head, name: anyText, notes: anyText, hasKey: boolean },
});
export type VaultItem = TypeOf<typeof item>;
export const vaultItem: Rule<VaultItem> = withoutSecrets(item);
/** An item of a joined host's vault, as its owner and admins see it. */
export const hostVaultItem: Decoder<VaultItem> = decoder(vaultItem, 'Invalid Vault response.');
