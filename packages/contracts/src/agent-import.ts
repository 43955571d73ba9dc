/** Agents and channels that come from an export archive: first a preview, then the chosen ones. */
import { type AgentSummary, agentSummary } from './agents.ts';
import {
  anything,
  boolean,
  count,
  type Decoder,
  decodeRecord,
  decoder,
  identifier,
  list,
  listing,
  matching,
  nullable,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/**
 * The entries channels and warnings bound how many items a list may hold; sourceApp and message
 * bound the length of one text.
 */
export const AGENT_IMPORT_LIMITS = { sourceApp: 80, channels: 32, warnings: 100, message: 500 } as const;

/** Fails with a sentence that names the part. */
export const labelled = <T>(rule: Rule<T>, label: string): Decoder<T> => decoder(rule, `Invalid ${label}.`);

/** Names one agent or channel within its archive. */
export const importKey: Rule<string> = matching(/^[A-Za-z0-9][A-Za-z0-9._:-]{0,127}$/);
/**
 * The same rule as a yes-or-no test, for callers that want no exception.
 */
export const isAgentImportKey: Predicate<string> = importKey.is;
/**
 * Each key serves as its own identity, so ['a', 'a'] is refused as a repeat. An empty list passes
 * unless the caller raises the minimum.
 */
export const importKeys = (maximum: number, minimum = 0): Rule<string[]> =>
  list(importKey, maximum, { minimum, distinct: (key) => key });
export const importWarnings: Rule<string[]> = list(text(AGENT_IMPORT_LIMITS.message), AGENT_IMPORT_LIMITS.warnings);
const agentName = text(INPUT_LIMITS.agentName);

/**
 * Both lists must be present. Channels may be an empty list, but at least one agent has to be
 * chosen.
 */
export interface ApplyAgentImportInput {
  token: string;
  keys: string[];
  channelKeys: string[];
}
/**
 * Every field has its own labelled decoder, so that the error names the field that failed and not
 * just the request.
 */
const importToken = labelled(identifier, 'import token');
/**
 * The minimum of 1 refuses an empty selection; the channel selection below leaves it at 0.
 */
const chosenAgents = labelled(importKeys(INPUT_LIMITS.agents, 1), 'agent selection');
const chosenChannels = labelled(importKeys(AGENT_IMPORT_LIMITS.channels), 'channel selection');
/**
 * Fields are read in the order token, keys, channelKeys, and the first bad one throws, so a
 * request with several mistakes reports the earliest. The result is built anew from these three,
 * which leaves out anything else that was sent.
 */
export const parseApplyAgentImportInput: Decoder<ApplyAgentImportInput> = (value) => {
  const input = decodeRecord(value, 'import request');
  return { token: importToken(input.token), keys: chosenAgents(input.keys), channelKeys: chosenChannels(input.channelKeys) };
};

/**
 * A picture must be carried in the value itself as a data:image/ URL, or be null; a web address
 * fails the rule, so showing a preview needs no request to another host.
 */
const previewAgent = record({
  key: importKey,
  name: agentName,
  title: text(INPUT_LIMITS.agentTitle),
  description: text(INPUT_LIMITS.agentDescription),
  avatarUrl: nullable(matching(/^data:image\//)),
  skillCount: count,
  routineCount: count,
  memoryCount: count,
  fileCount: count,
  fileBytes: count,
  /** An agent of this name is here already. */
  nameExists: boolean,
});
export interface AgentImportPreviewAgent extends TypeOf<typeof previewAgent> {}
export const decodeAgentImportPreviewAgent: Decoder<AgentImportPreviewAgent> = labelled(previewAgent, 'imported agent');

/**
 * Checks the fields one by one; how leadKey relates to memberKeys is left to decodePreviewChannel.
 */
const previewChannel = record({
  key: importKey,
  name: agentName,
  title: text(INPUT_LIMITS.agentTitle),
  memberKeys: importKeys(INPUT_LIMITS.agents),
  leadKey: nullable(importKey),
  memoryCount: count,
  routineCount: count,
});
export interface AgentImportPreviewChannel extends TypeOf<typeof previewChannel> {}
/**
 * A null lead is accepted with any members. Otherwise the lead must be one of them: leadKey 'bob'
 * with memberKeys ['ada'] throws 'Invalid imported channel.', and a channel without members can
 * have no lead.
 */
export const decodePreviewChannel: Decoder<AgentImportPreviewChannel> = labelled(
  where(
    previewChannel as Rule<AgentImportPreviewChannel>,
    ({ leadKey, memberKeys }) => leadKey === null || memberKeys.includes(leadKey),
  ),
  'imported channel',
);

export interface AgentImportPreview {
  token: string;
  /** The application that wrote the archive. */
  sourceApp: string;
  /**
   * Free text of up to 64 characters, not parsed as a date here; null when none is given.
   */
  exportedAt: string | null;
  agents: AgentImportPreviewAgent[];
  channels: AgentImportPreviewChannel[];
  warnings: string[];
}
/**
 * Agents and channels are let through as anything at this stage: only the lengths of the lists are
 * checked. Their entries are decoded afterwards in stagedPreview, so that a bad entry is reported
 * under its own label instead of as a bad preview.
 */
const preview = labelled(
  record({
    token: identifier,
    sourceApp: text(AGENT_IMPORT_LIMITS.sourceApp),
    exportedAt: nullable(text(64)),
    agents: list(anything, INPUT_LIMITS.agents),
    channels: list(anything, AGENT_IMPORT_LIMITS.channels),
    warnings: importWarnings,
  }),
  'import preview',
);
/**
 * Second stage after the outer record has passed. A bad token thus gives 'Invalid import
 * preview.', while an agent with a web picture gives 'Invalid imported agent.'; a single bad entry
 * refuses the whole preview.
 */
const stagedPreview: Decoder<AgentImportPreview> = (value) => {
  const { agents, channels, ...rest } = preview(value);
  return { ...rest, agents: agents.map(decodeAgentImportPreviewAgent), channels: channels.map(decodePreviewChannel) };
};
/** Null when nothing was chosen. */
export const decodeAgentImportPreview: Decoder<AgentImportPreview | null> = (value) =>
  value === null ? null : stagedPreview(value);

/** Hosts send no pictures; whatever stands in their place is not shown. */
export const withoutAvatars = (agents: unknown, label: string, agentLabel: string): unknown[] =>
  labelled(list(anything), label)(agents).map((agent) => ({ ...decodeRecord(agent, agentLabel), avatarUrl: null }));
/**
 * Pictures have to be nulled before stagedPreview runs, because its picture rule would otherwise
 * refuse the whole answer over one web address. Unlike decodeAgentImportPreview, this has no
 * branch that passes null through.
 */
export const decodeRemoteAgentImportPreview: Decoder<AgentImportPreview> = (value) => {
  const answer = decodeRecord(value, 'import preview');
  return stagedPreview({ ...answer, agents: withoutAvatars(answer.agents, 'import preview', 'imported agent') });
};

/**
 * Skipped agents and skipped channels share this shape; the label given to
 * decodeAgentImportSkipped tells them apart in errors.
 */
const skippedItem = record({ key: importKey, name: agentName, reason: text(AGENT_IMPORT_LIMITS.message) });
export interface AgentImportSkipped extends TypeOf<typeof skippedItem> {}
/**
 * A value that is no list fails as 'import result'; a bad entry fails under the given label, such
 * as 'skipped channel'.
 */
export const decodeAgentImportSkipped = (value: unknown, label: string): AgentImportSkipped[] =>
  labelled(list(anything), 'import result')(value).map(labelled(skippedItem as Rule<AgentImportSkipped>, label));

const importedChannel = record({ id: identifier, name: agentName });
export interface ImportedChannel extends TypeOf<typeof importedChannel> {}
/** An agent as a joined host names it. */
const importedAgent = record({ agentId: identifier, name: agentName });
export interface ImportedAgentName extends TypeOf<typeof importedAgent> {}
/**
 * Exported as a rule and not as a decoder, so that it can be built into a larger one, as the list
 * in decodeRemoteAgentImportResult does.
 */
export const importedAgentName: Rule<ImportedAgentName> = importedAgent;

/**
 * The type parameter covers the one difference between the two sources: full summaries by default,
 * or just id and name from a joined host.
 */
export interface AgentImportResult<Agent = AgentSummary> {
  agents: Agent[];
  skipped: AgentImportSkipped[];
  channels: ImportedChannel[];
  skippedChannels: AgentImportSkipped[];
  warnings: string[];
}
/**
 * Takes the decoder for the agents and returns one for the whole result, so both variants below
 * share the reading of channels, skipped items and warnings.
 */
const resultOf =
  <Agent>(agents: Decoder<Agent[]>): Decoder<AgentImportResult<Agent>> =>
  (value) => {
    const result = decodeRecord(value, 'import result');
    // The order of these properties is the order of decoding, and the first failure throws: with
    // both a bad channel and a bad skipped agent, the channel is reported.
    return {
      agents: agents(result.agents),
      channels: labelled(
        list(anything),
        'import result',
      )(result.channels).map(labelled(importedChannel as Rule<ImportedChannel>, 'imported channel')),
      skipped: decodeAgentImportSkipped(result.skipped, 'skipped agent'),
      skippedChannels: decodeAgentImportSkipped(result.skippedChannels, 'skipped channel'),
      warnings: labelled(importWarnings, 'import warnings')(result.warnings),
    };
  };
export const decodeAgentImportResult: Decoder<AgentImportResult> = resultOf(
  labelled(listing(agentSummary, 'imported agent'), 'import result'),
);
/**
 * A joined host's agents are reduced to agentId and name. The label covers the whole list, so a
 * value that is no list is also reported as 'Invalid imported agent.'.
 */
export const decodeRemoteAgentImportResult: Decoder<AgentImportResult<ImportedAgentName>> = resultOf(
  labelled(list(importedAgentName), 'imported agent'),
);
