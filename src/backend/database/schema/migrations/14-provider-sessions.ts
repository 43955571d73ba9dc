import { widenProviderSessionsCheck } from '../provider-sessions-table.ts';
import type { SchemaMigration } from '../schema-migration.ts';

const PROVIDERS = [
  'codex',
  'claude',
  'grok',
  'opencode',
  'antigravity',
  'cursor',
  'cline',
  'pi',
  'muse',
  'inception',
  'deepseek',
  'openrouter',
  'acp',
];

export const providerSessions: SchemaMigration = {
  version: 14,
  up: (connection) => widenProviderSessionsCheck(connection, 'acp', PROVIDERS, 'projection_provider_sessions_v14'),
};
