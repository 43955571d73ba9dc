/** An agent's name, purpose and face, as they are drafted, generated and saved. */
import {
  avatarHue,
  avatarSeed,
  type ModelId,
  modelId,
  type ProviderId,
  providerId,
  type ReasoningEffort,
  reasoningEffort,
  STARTER_PROMPT_LIMITS,
  starterPrompts,
} from './agents.ts';
import { clipText } from './clip-text.ts';
import {
  type Decoder,
  decoder,
  identifier,
  list,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  uuid,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isDynamicRecord, isString } from './runtime-values.ts';

const draft = record({
  name: text(INPUT_LIMITS.agentName),
  title: text(INPUT_LIMITS.agentTitle),
  description: text(INPUT_LIMITS.agentDescription),
  avatarSeed,
  avatarHue: nullable(avatarHue),
  /** The sidebar section that the agent goes into. */
  sectionId: nullable(identifier),
  starterPrompts: optional(starterPrompts),
});
export interface AgentProfileDraft extends TypeOf<typeof draft> {}
export const agentProfileDraft: Rule<AgentProfileDraft> = draft;
export const isBoundedProfileDraft: Predicate<AgentProfileDraft> = draft.is;

/** Fields that a person may keep from being generated anew. */
export const LOCKABLE_PROFILE_FIELDS = ['name', 'title', 'description', 'avatarSeed', 'avatarHue', 'sectionId'] as const;
export type LockableProfileField = (typeof LOCKABLE_PROFILE_FIELDS)[number];

/** The choice that a request may carry; what it leaves out, the host chooses. */
interface RequestedModel {
  provider?: ProviderId;
  model?: ModelId;
  reasoningEffort?: ReasoningEffort;
}
const requestedModel = {
  provider: optional(providerId),
  model: optional(modelId),
  reasoningEffort: optional(reasoningEffort),
};

export interface GenerateAgentProfile extends RequestedModel {
  prompt: string;
  agentId?: string;
  draft?: AgentProfileDraft;
  locked?: LockableProfileField[];
}
const generateRequest: Decoder<GenerateAgentProfile> = decoder(
  record({
    prompt: where(text(INPUT_LIMITS.messageText), (prompt) => prompt.trim() !== ''),
    agentId: optional(identifier),
    draft: optional(agentProfileDraft),
    ...requestedModel,
    locked: optional(list(oneOf(LOCKABLE_PROFILE_FIELDS))),
  }),
  'Provide a valid profile prompt and draft.',
);
export const parseGenerateAgentProfile: Decoder<GenerateAgentProfile> = (value) => {
  const request = generateRequest(value);
  return { ...request, prompt: request.prompt.trim(), ...(request.locked && { locked: [...new Set(request.locked)] }) };
};

const usablePrompts = (value: unknown): string[] =>
  Array.isArray(value)
    ? value
        .filter(isString)
        .map((prompt) => clipText(prompt.trim(), STARTER_PROMPT_LIMITS.text))
        .filter((prompt) => prompt !== '')
        .slice(0, STARTER_PROMPT_LIMITS.prompts)
    : [];
const cut = (value: unknown, maximum: number): unknown => (isString(value) ? clipText(value.trim(), maximum) : value);

const cleanDraft: Decoder<AgentProfileDraft> = decoder(
  where(agentProfileDraft, (profile) => profile.name !== ''),
  'The generated profile is invalid. Try revising your prompt.',
);
/**
 * Reads what a model wrote. A long name or title is cut; a long description is refused, because its end may matter as
 * much as its start.
 */
export const decodeAgentProfileDraft: Decoder<AgentProfileDraft> = (value) => {
  const profile = cleanDraft(
    isDynamicRecord(value)
      ? {
          ...value,
          name: cut(value.name, INPUT_LIMITS.agentName),
          title: cut(value.title, INPUT_LIMITS.agentTitle),
          starterPrompts: usablePrompts(value.starterPrompts),
        }
      : value,
  );
  return { ...profile, description: profile.description.trim() };
};

export interface SaveAgentProfile extends RequestedModel {
  /** A repeated save with the same id is the same save. */
  operationId: string;
  draft: AgentProfileDraft;
  agentId?: string;
  initialMessage?: string;
}
const saveRequest: Decoder<SaveAgentProfile> = decoder(
  record({
    operationId: uuid,
    draft: agentProfileDraft,
    agentId: optional(identifier),
    initialMessage: optional(text(INPUT_LIMITS.messageText)),
    ...requestedModel,
  }),
  'Provide a valid reviewed profile.',
);
export const parseSaveAgentProfile: Decoder<SaveAgentProfile> = (value) => {
  const request = saveRequest(value);
  return { ...request, draft: decodeAgentProfileDraft(request.draft) };
};
