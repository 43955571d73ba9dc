/** Profiles of a Hermes installation on this computer, and the parts of them that become agents. */
import { AGENT_IMPORT_LIMITS, type AgentImportResult, importWarnings, labelled } from './agent-import.ts';
import { agentSummary } from './agents.ts';
import {
  count,
  type Decoder,
  decodeRecord,
  identifier,
  list,
  listing,
  matching,
  nullable,
  oneOf,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  when,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/**
 * The same `items` cap bounds a profile's item list in the preview and the `allow` list in a
 * selection, so a person can always pick everything a full profile offers. Were the two caps to
 * differ, a preview could show more items than the request may name.
 */
export const HERMES_IMPORT_LIMITS = { path: 4096, model: 160, items: 2000, profiles: 32, name: 160, names: 200 } as const;
export const HERMES_IMPORT_ITEM_KINDS = [
  'instructions',
  'memories',
  'skills',
  'skill',
  'builtInSkills',
  'mcpServer',
  'routines',
  'routine',
  'terminal',
  'gateway',
  'secrets',
  'history',
] as const;
export const HERMES_IMPORT_ITEM_STATUSES = ['ready', 'exists', 'unsupported', 'too-large'] as const;
export const HERMES_IMPORT_REASONS = [
  'unsafeFile',
  'invalidSkill',
  'duplicateSkill',
  'routineScript',
  'routineSchedule',
] as const;

/** The name of the profile's folder. */
const profileKey = matching(/^(?!\.{1,2}$)[^/\\\p{Cc}]{1,128}$/u);
/**
 * Holds a key to one path segment. The lookahead refuses exactly "." and "..", and the character
 * class refuses slashes, backslashes and control characters. So ".work" passes, while "a/b" and
 * ".." fail. The length of 1 to 128 counts code points, because of the `u` flag.
 */
export const isHermesProfileKey: Predicate<string> = profileKey.is;

/**
 * `count` is checked apart from `names`, so it may be the larger: an item that stands for 350
 * skills can carry 200 names and a count of 350.
 */
const item = record({
  id: identifier,
  kind: oneOf(HERMES_IMPORT_ITEM_KINDS),
  status: oneOf(HERMES_IMPORT_ITEM_STATUSES),
  /** The skills, routines, servers, gateways or secrets for which the item stands. */
  names: list(text(HERMES_IMPORT_LIMITS.name), HERMES_IMPORT_LIMITS.names),
  count,
  reason: nullable(oneOf(HERMES_IMPORT_REASONS)),
});
export interface HermesItem extends TypeOf<typeof item> {}
const profile = record({
  key: profileKey,
  name: text(INPUT_LIMITS.agentName),
  path: text(HERMES_IMPORT_LIMITS.path),
  model: nullable(text(HERMES_IMPORT_LIMITS.model)),
  /** The agent that an earlier import made. */
  agent: nullable(record({ id: identifier, name: text(INPUT_LIMITS.agentName) })),
  items: list(item as Rule<HermesItem>, HERMES_IMPORT_LIMITS.items),
});
export interface HermesProfile extends TypeOf<typeof profile> {}
const preview = record({
  token: identifier,
  home: text(HERMES_IMPORT_LIMITS.path),
  profiles: list(profile as Rule<HermesProfile>, HERMES_IMPORT_LIMITS.profiles),
});
export interface HermesImportPreview extends TypeOf<typeof preview> {}
/** Null without a Hermes folder. */
export const decodeHermesImportPreview: Decoder<HermesImportPreview | null> = labelled(
  nullable(preview as Rule<HermesImportPreview>),
  'Hermes preview',
);

/**
 * An accepted selection holds each item ID once. No minimum is set for `allow`, unlike for the
 * list of profiles below.
 */
const selection = record({ key: profileKey, allow: list(identifier, HERMES_IMPORT_LIMITS.items, { distinct: (id) => id }) });
/** A profile and those of its items that come over. */
export interface HermesProfileSelection extends TypeOf<typeof selection> {}
export interface ApplyHermesImportInput {
  token: string;
  profiles: HermesProfileSelection[];
}
/**
 * A request must name at least one profile, and each profile once, so that no folder is asked for
 * twice with different `allow` lists.
 */
const selections = list(selection as Rule<HermesProfileSelection>, HERMES_IMPORT_LIMITS.profiles, {
  minimum: 1,
  distinct: ({ key }) => key,
});
/**
 * Checks the outer record first, then each field under its own label, so an error tells which part
 * was wrong. The result is built from these two fields alone, and others in the request are
 * dropped.
 */
export const parseApplyHermesImportInput: Decoder<ApplyHermesImportInput> = (value) => {
  const input = decodeRecord(value, 'Hermes import request');
  return {
    token: labelled(identifier, 'Hermes import token')(input.token),
    profiles: labelled(selections, 'Hermes profile selection')(input.profiles),
  };
};

const skipped = record({ key: profileKey, name: text(INPUT_LIMITS.agentName), reason: text(AGENT_IMPORT_LIMITS.message) });
/**
 * Accepts just the empty list: the length limit is 0 and the element rule refuses every value. The
 * `never[]` type still fits the channel fields of the shared `AgentImportResult`.
 */
const nothing: Rule<never[]> = list(
  when((_value): _value is never => false),
  0,
);
export const decodeHermesImportResult: Decoder<AgentImportResult> = labelled(
  record({
    agents: listing(agentSummary, 'imported agent'),
    skipped: list(skipped),
    channels: nothing,
    skippedChannels: nothing,
    warnings: importWarnings,
  }),
  'Hermes import result',
);
