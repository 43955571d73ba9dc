/** Agents and settings that move from one installation to another in a file. */
import {
  type AgentImportPreviewAgent,
  type AgentImportSkipped,
  decodeAgentImportPreviewAgent,
  decodeAgentImportSkipped,
  type ImportedAgentName,
  importedAgentName,
  importKeys,
  importWarnings,
  labelled,
  withoutAvatars,
} from './agent-import.ts';
import { type AgentSummary, agentSummary, avatarHue, isProviderId, type ProviderId, providerId, providerRef } from './agents.ts';
import {
  anyText,
  anything,
  boolean,
  count,
  type Decoder,
  decodeRecord,
  identifier,
  list,
  listing,
  nullable,
  type Rule,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/**
 * One cap on agents holds for the export request, the keys chosen at import and the agents in a
 * preview. It follows the application's own limit on agents, so changing that one moves all three.
 */
export const INSTANCE_TRANSFER_LIMITS = { appVersion: 64, agents: INPUT_LIMITS.agents } as const;

export interface ExportInstanceInput {
  agentIds: string[];
  includeFiles: boolean;
  includeSettings: boolean;
}
/**
 * An export needs at least one agent, even when settings are included. This differs from the
 * import request, whose keys may be empty.
 */
const exportedAgents = labelled(
  list(identifier, INSTANCE_TRANSFER_LIMITS.agents, { minimum: 1, distinct: (id) => id }),
  'agent selection',
);
const exportSwitch = labelled(boolean, 'export request');
/**
 * Both switches must be sent as booleans. They share one decoder, so a wrong value in either gives
 * the same label.
 */
export const parseExportInstanceInput: Decoder<ExportInstanceInput> = (value) => {
  const input = decodeRecord(value, 'export request');
  return {
    agentIds: exportedAgents(input.agentIds),
    includeFiles: exportSwitch(input.includeFiles),
    includeSettings: exportSwitch(input.includeSettings),
  };
};

export interface ApplyInstanceTransferInput {
  token: string;
  /** May be empty when the settings are taken over. */
  keys: string[];
  includeSettings: boolean;
}
export const parseApplyInstanceTransferInput: Decoder<ApplyInstanceTransferInput> = (value) => {
  const input = decodeRecord(value, 'import request');
  const request = {
    token: labelled(identifier, 'import token')(input.token),
    keys: labelled(importKeys(INSTANCE_TRANSFER_LIMITS.agents), 'agent selection')(input.keys),
    includeSettings: labelled(boolean, 'import request')(input.includeSettings),
  };
  // Runs after each field has passed, because it concerns two of them together: no keys and no
  // settings would leave nothing to import. Empty keys with `includeSettings` true pass, and so
  // does one key with it false.
  if (request.keys.length === 0 && !request.includeSettings) throw new Error('Invalid import request.');
  return request;
};

const transferAgent = record({
  id: identifier,
  name: text(INPUT_LIMITS.agentName),
  title: text(INPUT_LIMITS.agentTitle),
  avatarSeed: anyText,
  avatarHue: nullable(avatarHue),
  avatarUrl: nullable(text(INPUT_LIMITS.avatarUrl)),
  skillCount: count,
  routineCount: count,
  memoryCount: count,
  fileCount: count,
  fileBytes: count,
});
export interface TransferAgent extends TypeOf<typeof transferAgent> {}
export const decodeTransferAgent: Decoder<TransferAgent> = labelled(transferAgent, 'transfer agent');

/** What an installation could export. */
export interface InstanceTransferSummary {
  agents: TransferAgent[];
}
/**
 * Checks only that the value is a list and leaves its elements unknown. The caller then maps its
 * own decoder over them, so a bad element is reported under the label of the element and not of
 * the list.
 */
const listOf = (value: unknown, label: string): unknown[] => labelled(list(anything), label)(value);
export const decodeInstanceTransferSummary: Decoder<InstanceTransferSummary> = (value) => ({
  agents: listOf(decodeRecord(value, 'transfer summary').agents, 'transfer summary').map(decodeTransferAgent),
});
/**
 * Sends the agents through `withoutAvatars` first and then through the local decoder, so a remote
 * summary meets the same checks as a local one. Keep this order, since the local decoder is the
 * last to see the data.
 */
export const decodeRemoteInstanceTransferSummary: Decoder<InstanceTransferSummary> = (value) =>
  decodeInstanceTransferSummary({
    agents: withoutAvatars(decodeRecord(value, 'transfer summary').agents, 'transfer summary', 'transfer agent'),
  });

export interface InstanceTransferPreview {
  token: string;
  /** The version that wrote the file. */
  appVersion: string;
  /**
   * Checked as text of at most 64 characters, not as a date.
   */
  exportedAt: string | null;
  agents: AgentImportPreviewAgent[];
  hasSettings: boolean;
  warnings: string[];
}
const transferWarnings = labelled(importWarnings, 'transfer warnings');
/**
 * The first of two passes. It bounds the number of agents but takes them, and the warnings, as
 * `anything`; `openPreview` checks both afterwards with decoders that have labels of their own.
 */
const preview = labelled(
  record({
    token: identifier,
    appVersion: text(INSTANCE_TRANSFER_LIMITS.appVersion),
    exportedAt: nullable(text(64)),
    agents: list(anything, INSTANCE_TRANSFER_LIMITS.agents),
    hasSettings: boolean,
    warnings: anything,
  }),
  'transfer preview',
);
/**
 * The first pass must come before the `map`, as it proves that `agents` is a list. The spread of
 * `rest` carries over the fields that are already fully checked, and the two that were left open
 * are replaced by their decoded forms.
 */
const openPreview: Decoder<InstanceTransferPreview> = (value) => {
  const { agents, warnings, ...rest } = preview(value);
  return { ...rest, agents: agents.map(decodeAgentImportPreviewAgent), warnings: transferWarnings(warnings) };
};
/** Null when no file is open. */
export const decodeInstanceTransferPreview: Decoder<InstanceTransferPreview | null> = (value) =>
  value === null ? null : openPreview(value);
/**
 * `agents` stands after the spread so that the treated list replaces the one received. Unlike the
 * local decoder, this one has no null result: an answer always describes an open file.
 */
export const decodeRemoteInstanceTransferPreview: Decoder<InstanceTransferPreview> = (value) => {
  const answer = decodeRecord(value, 'transfer preview');
  return openPreview({ ...answer, agents: withoutAvatars(answer.agents, 'transfer preview', 'imported agent') });
};

/**
 * `Agent` is a full summary for a local import and just an `ImportedAgentName` for one on a remote
 * host.
 */
export interface InstanceTransferResult<Agent = AgentSummary> {
  agents: Agent[];
  skipped: AgentImportSkipped[];
  /** Providers that the imported agents need and that still want a sign-in. */
  signIn: ProviderId[];
  warnings: string[];
}
const SIGN_IN_PROVIDERS = 32;
/**
 * Generic so that one limit and one rule against duplicates serve both the strict `providerId` and
 * the wider `providerRef`.
 */
const signInList = <T extends string>(rule: Rule<T>) =>
  labelled(list(rule, SIGN_IN_PROVIDERS, { distinct: (id) => id }), 'transfer result');
/**
 * Takes decoders for the two fields in which local and remote results differ, and checks the
 * skipped agents and the warnings alike for both. The first field that fails throws, so a result
 * is either complete or refused.
 */
const resultOf =
  <Agent>(agents: Decoder<Agent[]>, signIn: Decoder<ProviderId[]>): Decoder<InstanceTransferResult<Agent>> =>
  (value) => {
    const result = decodeRecord(value, 'transfer result');
    return {
      agents: agents(result.agents),
      signIn: signIn(result.signIn),
      skipped: decodeAgentImportSkipped(result.skipped, 'skipped agent'),
      warnings: transferWarnings(result.warnings),
    };
  };
export const decodeInstanceTransferResult: Decoder<InstanceTransferResult> = resultOf(
  labelled(listing(agentSummary, 'imported agent'), 'transfer result'),
  signInList(providerId),
);
/**
 * Accepts provider references that this version may not know; `isProviderId` drops those
 * afterwards. The limit of 32 therefore counts unknown ones too: 32 references with 2 unknown
 * become 30. Checking with `providerId` here would refuse the whole result over one new provider.
 */
const remoteSignIn = signInList(providerRef);
/** Providers that only the newer host knows are left out. */
export const decodeRemoteInstanceTransferResult: Decoder<InstanceTransferResult<ImportedAgentName>> = resultOf(
  (agents) => listOf(agents, 'transfer result').map(labelled(importedAgentName, 'transferred agent')),
  (signIn) => remoteSignIn(signIn).filter(isProviderId),
);

const exportResult = record({ saved: boolean, fileName: nullable(text(255)), warnings: importWarnings });
export interface InstanceExportResult extends TypeOf<typeof exportResult> {}
export const decodeInstanceExportResult: Decoder<InstanceExportResult> = labelled(exportResult, 'export result');
