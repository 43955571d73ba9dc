/** What pages ask about agents themselves: to make, change and list them. */
import {
  type AgentModelOption,
  type AgentSummary,
  agentAccess,
  agentBackupModels,
  agentModelOption,
  agentSummary,
  agentTaskLimit,
  agentTemplateId,
  avatarHue,
  avatarSeed,
  busyMessageMode,
  type HiddenAgent,
  hiddenAgent,
  modelId,
  providerAccountId,
  providerId,
  reasoningEffort,
  starterPrompts,
} from './agents.ts';
import { accountPicture } from './central-auth.ts';
import {
  boolean,
  type Decoder,
  decoder,
  identifier,
  listing,
  nullable,
  optional,
  type Rule,
  record,
  type TypeOf,
  text,
  visible,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type SidebarLayoutSnapshot, sidebarLayoutSnapshot } from './sidebar-layout.ts';

export const parseAgentId: Decoder<string> = decoder(identifier, 'Invalid agent id.');

/**
 * Fields without optional must be present even when they say nothing: avatarHue as null,
 * description and initialMessage as empty texts. Provider, model and reasoning effort may be left
 * out altogether.
 */
const creation = record({
  name: visible(INPUT_LIMITS.agentName),
  description: text(INPUT_LIMITS.agentDescription),
  avatarSeed,
  avatarHue: nullable(avatarHue),
  /** Tells the agent how to begin; empty for an agent that waits for its person. */
  initialMessage: text(INPUT_LIMITS.messageText),
  provider: optional(providerId),
  model: optional(modelId),
  reasoningEffort: optional(reasoningEffort),
  templateId: optional(agentTemplateId),
});
export interface AgentCreationRequest extends TypeOf<typeof creation> {}
const creationRequest: Decoder<AgentCreationRequest> = decoder<AgentCreationRequest>(creation, 'Invalid agent creation request.');
/**
 * The name is trimmed after the rule has accepted it, so a blank name is refused rather than
 * stored as an empty one. The description and the first message are not trimmed here.
 */
export const parseCreateAgent: Decoder<AgentCreationRequest> = (value) => {
  const request = creationRequest(value);
  return { ...request, name: request.name.trim() };
};

/**
 * An absent field and a null one are different requests. Fields that are optional and nullable,
 * such as taskLimit, can be sent as null, which is a value of its own; those that are just
 * optional, such as model or fastMode, can be set or left out but not sent as null.
 */
const update = record({
  agentId: identifier,
  name: optional(visible(INPUT_LIMITS.agentName)),
  title: optional(text(INPUT_LIMITS.agentTitle)),
  description: optional(text(INPUT_LIMITS.agentDescription)),
  notifications: optional(boolean),
  avatarSeed: optional(avatarSeed),
  avatarHue: optional(nullable(avatarHue)),
  provider: optional(providerId),
  model: optional(modelId),
  reasoningEffort: optional(reasoningEffort),
  access: optional(agentAccess),
  computerUse: optional(boolean),
  fastMode: optional(boolean),
  ownBrowserSession: optional(boolean),
  // Null: as the application, or the provider's own sign-in.
  providerAccountId: optional(nullable(providerAccountId)),
  allowAutomation: optional(nullable(boolean)),
  allowNewChat: optional(nullable(boolean)),
  quickAcknowledgement: optional(nullable(boolean)),
  busyMessageMode: optional(nullable(busyMessageMode)),
  taskLimit: optional(nullable(agentTaskLimit)),
  backupModels: optional(nullable(agentBackupModels)),
  /** The chosen model stands in for one that has no usage left: the agent returns to that one. */
  leaveUsageLimit: optional(boolean),
  starterPrompts: optional(nullable(starterPrompts)),
});
export interface AgentUpdateRequest extends TypeOf<typeof update> {}
/**
 * The required agentId counts as one key, so more than one key means that something is to change.
 * { agentId: 'a' } is refused, while { agentId: 'a', avatarHue: null } has two keys and passes,
 * since null is a change too.
 */
export const parseUpdateAgent: Decoder<AgentUpdateRequest> = decoder(
  where(update as Rule<AgentUpdateRequest>, (request) => Object.keys(request).length > 1),
  'Invalid agent update request.',
);

/**
 * The image is nullable but not optional: removing a picture takes an explicit null, so a request
 * that merely forgot the field does not count as a removal.
 */
const avatarChange = record({ agentId: identifier, image: nullable(accountPicture) });
/** Without a picture the agent gets its drawn face back. */
export interface AgentAvatarRequest extends TypeOf<typeof avatarChange> {}
export const parseSetAvatar: Decoder<AgentAvatarRequest> = decoder<AgentAvatarRequest>(avatarChange, 'Invalid avatar request.');

// Answers.

export const decodeAgentSummary: Decoder<AgentSummary> = decoder(agentSummary, 'Invalid agent response.');
/**
 * The listing is the whole answer here, as it is for models below, whereas hidden agents arrive
 * inside a record under agents.
 */
export const decodeAgents: Decoder<AgentSummary[]> = decoder(listing(agentSummary, 'agent'), 'Invalid agent list.');
export const decodeAgentModels: Decoder<AgentModelOption[]> = decoder(listing(agentModelOption, 'model'), 'Invalid model list.');

/**
 * Wrapped in a record, so callers read the list from the agents property of the decoded answer.
 */
const hiddenAgents = record({ agents: listing(hiddenAgent, 'hidden agent') });
export interface HiddenAgents {
  readonly agents: HiddenAgent[];
}
export const decodeHiddenAgents: Decoder<HiddenAgents> = decoder(hiddenAgents, 'Invalid hidden agents response.');

/** An agent that was made or changed together with its place in the sidebar. */
export interface PlacedAgent {
  /**
   * Agent and layout come in one answer, so a page can take over both together instead of asking
   * for the sidebar separately.
   */
  readonly agent: AgentSummary;
  readonly layout: SidebarLayoutSnapshot;
}
/**
 * Both parts are required, and a fault in either refuses the whole answer with the same sentence;
 * a valid agent is not returned without its layout.
 */
export const decodePlacedAgent: Decoder<PlacedAgent> = decoder(
  record({ agent: agentSummary, layout: sidebarLayoutSnapshot }),
  'Invalid agent profile response.',
);
