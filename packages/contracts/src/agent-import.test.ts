/*
 * Checks the decoders for imports, exports and joined hosts from the outside: values go in, and
 * the result or the exact error sentence is compared. The shared agent, channel and preview below
 * are valid as they stand, and the tests spread them into copies with one changed part, so a
 * failure points at that part. Refused requests come first, then previews read locally and from a
 * host, then the results that a host sends back.
 */
import { describe, expect, it } from 'vitest';
import {
  decodeAgentImportPreview,
  decodeRemoteAgentImportPreview,
  decodeRemoteAgentImportResult,
  parseApplyAgentImportInput,
} from './agent-import.ts';
import { parseApplyHermesImportInput } from './hermes-import.ts';
import {
  decodeRemoteInstanceTransferResult,
  parseApplyInstanceTransferInput,
  parseExportInstanceInput,
} from './instance-transfer.ts';

/**
 * Empty texts, zero counts and a null picture are all valid here. The null also lets a host's
 * preview, whose pictures are replaced by null, be compared with this object directly.
 */
const agent = {
  key: 'ada',
  name: 'Ada',
  title: '',
  description: '',
  avatarUrl: null,
  skillCount: 0,
  routineCount: 0,
  memoryCount: 0,
  fileCount: 0,
  fileBytes: 0,
  nameExists: false,
};
/**
 * The lead has to be among memberKeys, so both name ada; changing one alone makes the channel
 * invalid.
 */
const channel = { key: 'c', name: 'Plans', title: '', memberKeys: ['ada'], leadKey: 'ada', memoryCount: 0, routineCount: 0 };
const preview = { token: 't', sourceApp: 'App', exportedAt: null, agents: [agent], channels: [channel], warnings: [] };

describe('a request names the part that it got wrong:', () => {
  // The keys k0 to k100 are distinct and well formed, so the row that uses them can fail on its
  // length alone.
  const keys = Array.from({ length: 101 }, (_, index) => `k${index}`);
  // Takes neither agents nor settings, which is refused as a whole request; with includeSettings
  // true the same empty keys are accepted.
  const transfer = { token: 't', keys: [], includeSettings: false };
  const hermes = (...profiles: unknown[]) => ({ token: 't', profiles });
  // Each row gives the expected label, the parser and a bad value. The first row also has no keys,
  // yet the token is blamed because it is read first. The key '../a' fails on its first character,
  // which must be a letter or digit.
  it.each([
    ['import token', parseApplyAgentImportInput, { token: '', keys: [], channelKeys: [] }],
    ['agent selection', parseApplyAgentImportInput, { token: 't', keys: [], channelKeys: [] }],
    ['agent selection', parseApplyAgentImportInput, { token: 't', keys, channelKeys: [] }],
    ['agent selection', parseApplyAgentImportInput, { token: 't', keys: ['a', 'a'], channelKeys: [] }],
    ['agent selection', parseApplyAgentImportInput, { token: 't', keys: ['../a'], channelKeys: [] }],
    ['channel selection', parseApplyAgentImportInput, { token: 't', keys: ['a'] }],
    ['agent selection', parseExportInstanceInput, { agentIds: ['a', 'a'], includeFiles: true, includeSettings: true }],
    ['export request', parseExportInstanceInput, { agentIds: ['a'], includeSettings: true }],
    ['import request', parseApplyInstanceTransferInput, transfer],
    ['Hermes profile selection', parseApplyHermesImportInput, hermes()],
    ['Hermes profile selection', parseApplyHermesImportInput, hermes({ key: 'a', allow: [] }, { key: 'a', allow: [] })],
    ['Hermes profile selection', parseApplyHermesImportInput, hermes({ key: '..', allow: [] })],
  ])('%s', (label, parse, value) => expect(() => parse(value)).toThrow(`Invalid ${label}.`));

  it('and may take over the settings alone', () => {
    expect(parseApplyInstanceTransferInput({ ...transfer, includeSettings: true }).keys).toEqual([]);
  });
});

describe('a preview', () => {
  it('shows pictures of this computer only', () => {
    const withPicture = (avatarUrl: string) => ({ ...preview, agents: [{ ...agent, avatarUrl }] });
    expect(decodeAgentImportPreview(withPicture('data:image/png;base64,AA'))?.agents[0]?.avatarUrl).toMatch(/^data:/);
    expect(() => decodeAgentImportPreview(withPicture('https://a.example/a.png'))).toThrow('Invalid imported agent.');
    // The host's web address is replaced by null before the picture rule sees it, so the same
    // input that threw above now equals the plain preview.
    expect(decodeRemoteAgentImportPreview(withPicture('https://a.example/a.png'))).toEqual(preview);
    expect(decodeAgentImportPreview(null)).toBeNull();
  });
  it('has channels led by one of their members', () => {
    const led = { ...preview, channels: [{ ...channel, leadKey: 'bob' }] };
    expect(() => decodeAgentImportPreview(led)).toThrow('Invalid imported channel.');
  });
});

describe('a joined host', () => {
  // The extra model field shows that a host may send more than is read: the decoded agent keeps
  // agentId and name.
  const agents = [{ agentId: 'agent-1', name: 'Ada', model: 'x' }];
  it('names imported agents by id', () => {
    const result = {
      agents,
      skipped: [],
      channels: [],
      skippedChannels: [{ key: 'c', name: 'C', reason: 'Full' }],
      warnings: [],
    };
    expect(decodeRemoteAgentImportResult(result)).toEqual({ ...result, agents: [{ agentId: 'agent-1', name: 'Ada' }] });
  });
  it('may ask for sign-ins that this build does not know', () => {
    // An unknown but well-formed name such as 'later' is dropped, while a capital letter or a
    // repeated entry refuses the whole result.
    const result = { agents, skipped: [], warnings: [], signIn: ['later', 'codex'] };
    expect(decodeRemoteInstanceTransferResult(result).signIn).toEqual(['codex']);
    for (const signIn of [['Later'], ['codex', 'codex']]) {
      expect(() => decodeRemoteInstanceTransferResult({ ...result, signIn })).toThrow('Invalid transfer result.');
    }
  });
});
