/** Agents themselves, and the settings of the application. */
import {
  AGENT_ACCESS,
  AGENT_PROVIDERS,
  BACKUP_MODELS_LIMIT,
  isAgentModel,
  isProviderAccountId,
  REASONING_EFFORTS,
} from '@tevu/contracts/agents';
import { APP_LANGUAGES } from '@tevu/contracts/app-language';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { APP_INTERFACE_SIZES } from '@tevu/contracts/preferences';
import * as z from 'zod';
import { filled, id, ids, tool } from './tool-definition.ts';

const provider = z.enum(AGENT_PROVIDERS);
const model = z.string().refine(isAgentModel, 'This is no model id.').describe('A model id, as list_models lists it.');
const runtime = {
  provider: provider.optional(),
  model: model.optional(),
  reasoningEffort: z.enum(REASONING_EFFORTS).optional(),
};
const profile = {
  title: z.string().trim().max(INPUT_LIMITS.agentTitle).optional().describe('A few words on what the agent is.'),
  description: z
    .string()
    .trim()
    .max(INPUT_LIMITS.agentDescription)
    .optional()
    .describe('What the agent is for and how it works: it reads this at the start of every session.'),
};
const reach = {
  access: z.enum(AGENT_ACCESS).optional().describe('"workspace" keeps the agent to its own folder.'),
  computerUse: z.boolean().optional(),
  notifications: z.boolean().optional(),
};
const choice = z.strictObject({
  provider,
  model,
  providerAccountId: z.string().refine(isProviderAccountId, 'This is no account id.').optional(),
});

export const agentTools = {
  list_models: tool('Lists the models that agents can use, by provider.', {
    query: z.string().max(200).optional().describe('Words of a model’s name. Without them only the usual models are listed.'),
    provider: provider.optional(),
  }),
  read_agent: tool('Shows one agent’s profile and settings.', { agentId: id.optional().describe('You, when left out.') }),
  create_agent: tool('Creates a new agent with its own chat and folder. It reaches no further than you do.', {
    name: filled(INPUT_LIMITS.agentName),
    ...profile,
    ...runtime,
  }),
  update_profile: tool('Changes one agent’s profile, model or settings. Only what you name changes.', {
    agentId: id.optional().describe('You, when left out.'),
    name: filled(INPUT_LIMITS.agentName).optional(),
    ...profile,
    ...runtime,
    ...reach,
    backupModels: z
      .strictObject({ automatic: z.boolean(), order: z.array(choice).max(BACKUP_MODELS_LIMIT) })
      .nullable()
      .optional()
      .describe('Models that take over when the limit of the agent’s own one is reached; null for none.'),
  }),
  update_agents: tool('Changes the model or settings of several agents at once.', {
    agentIds: ids(INPUT_LIMITS.agents),
    ...runtime,
    ...reach,
  }),
  list_providers: tool('Lists the agent programs on this computer, and whether they are ready.', {}),
  list_custom_providers: tool('Lists the model endpoints that the user added.', {}),
  get_settings: tool('Reads the settings of the application.', {}),
  change_setting: tool('Changes a setting of the application, after the user allowed it.', {
    change: z.discriminatedUnion('key', [
      z.strictObject({ key: z.literal('appLanguage'), value: z.enum(APP_LANGUAGES) }),
      z.strictObject({ key: z.literal('appAppearance'), value: z.enum(['system', 'light', 'dark']) }),
      z.strictObject({ key: z.literal('appInterfaceSize'), value: z.literal(APP_INTERFACE_SIZES) }),
    ]),
  }),
};
