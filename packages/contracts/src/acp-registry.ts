/** Agent programs that the application installs from a published registry. */
import { customAgentId } from './custom-agents.ts';
import {
  anything,
  type Decoder,
  decoder,
  identifier,
  list,
  listing,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/**
 * `as const` keeps the literal values, so the type and the rule below both follow from this one
 * list.
 */
export const ACP_REGISTRY_DISTRIBUTIONS = ['binary', 'npx', 'uvx'] as const;
export type AcpRegistryDistribution = (typeof ACP_REGISTRY_DISTRIBUTIONS)[number];
const distribution = oneOf(ACP_REGISTRY_DISTRIBUTIONS);
const version = text(128);

const entry = record({
  id: text(INPUT_LIMITS.identifier),
  name: text(160),
  version,
  description: text(4096),
  website: nullable(text(2048)),
  license: nullable(text(128)),
  distributions: list(distribution),
  installedVersion: nullable(version),
  customAgentId: nullable(customAgentId),
});
/**
 * An interface over the derived type gives it a short name in messages and hints, while the fields
 * stay defined in the rule alone.
 */
export interface AcpRegistryEntry extends TypeOf<typeof entry> {}
export const acpRegistryEntry: Rule<AcpRegistryEntry> = entry;
export const isAcpRegistryEntry: Predicate<AcpRegistryEntry> = entry.is;
export const decodeRegistryEntries: Decoder<AcpRegistryEntry[]> = decoder(
  listing(acpRegistryEntry, 'registry entry'),
  'Invalid registry entries.',
);

/**
 * Unlike in an entry, the agent's id and the version may not be null here: an installation always
 * has both.
 */
const installation = record({ registryId: identifier, customAgentId, version });
export interface AcpRegistryInstallation extends TypeOf<typeof installation> {}
const acpRegistryInstallation: Rule<AcpRegistryInstallation> = installation;
export const decodeRegistryInstallations: Decoder<AcpRegistryInstallation[]> = decoder(
  listing(acpRegistryInstallation, 'registry installation'),
  'Invalid registry installations.',
);
export const decodeRegistryInstallResult: Decoder<AcpRegistryInstallation> = decoder(
  acpRegistryInstallation,
  'Invalid registry installation.',
);

/**
 * The rule does not tie `message` to a state: it may be null for a failed operation and filled for
 * one that is installing.
 */
const operation = record({
  registryId: identifier,
  state: oneOf(['installing', 'failed']),
  message: nullable(text(INPUT_LIMITS.messageText)),
});
/** A finished or cancelled installation has none. */
export interface AcpRegistryOperation extends TypeOf<typeof operation> {}
export const decodeRegistryOperations: Decoder<AcpRegistryOperation[]> = decoder(
  listing(operation as Rule<AcpRegistryOperation>, 'registry operation'),
  'Invalid registry operations.',
);

/**
 * The same decoders serve a lone value and a field of a request, as `parseRegistryInstall` shows
 * with the id.
 */
export const parseRegistryQuery: Decoder<string> = decoder(text(200), 'Invalid registry query.');
export const parseRegistryId: Decoder<string> = decoder(identifier, 'Invalid registry id.');

export interface RegistryInstallRequest {
  registryId: string;
  customAgentId: string;
  name?: string;
  distribution?: AcpRegistryDistribution;
}
/**
 * `registryId` passes unchecked at this step, even when it is absent, because
 * `parseRegistryInstall` judges it with a message of its own. A name may be left out, but one made
 * of blanks only is refused.
 */
const installRequest = decoder(
  record({
    registryId: optional(anything),
    customAgentId,
    name: optional(where(text(INPUT_LIMITS.agentName), (name) => name.trim() !== '')),
    distribution: optional(distribution),
  }),
  'Invalid registry installation request.',
);
/**
 * Works in two steps: first the other fields, then the id. A request with a bad id and a bad name
 * therefore fails with "Invalid registry installation request.", and one with only a bad id with
 * "Invalid registry id.". The id is put back beside the remaining fields, so the result has the
 * full shape.
 */
export const parseRegistryInstall: Decoder<RegistryInstallRequest> = (value) => {
  const { registryId, ...request } = installRequest(value);
  return { registryId: parseRegistryId(registryId), ...request };
};
