/** The composer, queue and card that float over a page of the agent's browser, drawn by an overlay page. */
import { avatarHue } from './agents.ts';
import { browserTakeoverRequest } from './browser-requests.ts';
import {
  boolean,
  count,
  either,
  identifier,
  list,
  literal,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  requestId,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { isWebAddress } from './external-links.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { agentApproval } from './ipc-approvals.ts';
import { MCP_TRANSPORTS } from './mcp-servers.ts';
import { agentPromptQuestion, promptAnswers, questionAutoPick } from './prompts.ts';
import { queueDelivery, queueHold } from './queue.ts';
import { INSTALLED_SKILL_ORIGINS, INSTALLED_SKILL_STATES } from './skills.ts';

/**
 * Caps that belong to the dock alone; texts and lists that other parts share take theirs from
 * `INPUT_LIMITS`. `deliveries` bounds both the queue that is shown and the ids of a `reorder`, so
 * an order of the full queue of 50 still fits.
 */
export const BROWSER_DOCK_LIMITS = {
  skills: 64,
  deliveries: 50,
  skillText: 500,
  label: 240,
  replyBody: 4000,
  blur: 64,
  frameSize: 4096,
} as const;

/**
 * Serves for the current agent and for each entry of `agents`, so a field added here is required
 * in both places.
 */
const agent = record({
  id: identifier,
  name: text(INPUT_LIMITS.agentName),
  title: text(INPUT_LIMITS.agentTitle),
  description: text(INPUT_LIMITS.agentDescription),
  avatarSeed: text(INPUT_LIMITS.identifier),
  avatarHue: nullable(avatarHue),
  avatarUrl: nullable(text(INPUT_LIMITS.avatarUrl)),
});
export interface BrowserDockAgent extends TypeOf<typeof agent> {}
/**
 * One cap of 500 for the id, the slug, the name and the description of a skill.
 */
const skillText = text(BROWSER_DOCK_LIMITS.skillText);
const skill = record({
  skillId: skillText,
  slug: skillText,
  name: skillText,
  state: oneOf(INSTALLED_SKILL_STATES),
  enabled: optional(boolean),
  origin: optional(oneOf(INSTALLED_SKILL_ORIGINS)),
  description: optional(skillText),
});
export interface BrowserDockSkill extends TypeOf<typeof skill> {}
/**
 * `command`, `args` and `url` are all required whatever the `transport` is; which of them counts
 * is for the reader to tell by the transport.
 */
const mcpServer = record({
  id: identifier,
  name: text(INPUT_LIMITS.mcpServerName),
  enabled: boolean,
  transport: oneOf(MCP_TRANSPORTS),
  command: text(INPUT_LIMITS.mcpCommand),
  args: list(text(INPUT_LIMITS.mcpArgValue), INPUT_LIMITS.mcpArgs),
  url: text(INPUT_LIMITS.mcpUrl),
});
export interface BrowserDockMcpServer extends TypeOf<typeof mcpServer> {}

/**
 * Uses `either` and not `variants`, because two shapes share the kind `activity` and a table with
 * one entry per kind could not hold both. Code that narrows by `kind` must then look at `control`:
 * only `agent` brings a `label`, while `user` and `request` have none. A prompt has at least one
 * question, so its first one can be read without a check for an empty list.
 */
const island = either(
  record({ kind: literal('activity'), control: literal('agent'), label: text(BROWSER_DOCK_LIMITS.label) }),
  record({ kind: literal('activity'), control: oneOf(['user', 'request']) }),
  record({ kind: literal('secret'), request: browserTakeoverRequest }),
  record({
    kind: literal('prompt'),
    requestId,
    questions: list(agentPromptQuestion, INPUT_LIMITS.promptQuestions, { minimum: 1 }),
    attempt: count,
    autoPick: optional(questionAutoPick),
  }),
  record({ kind: literal('approval'), approval: agentApproval, attempt: count }),
  record({
    kind: literal('reply'),
    id: identifier,
    body: text(BROWSER_DOCK_LIMITS.replyBody),
    /** The reply asks something, which only the chat can answer when `answerInChat` is set. */
    question: optional(boolean),
    answerInChat: optional(boolean),
  }),
);
/** The card over the composer. */
export type BrowserDockIsland = TypeOf<typeof island>;

/**
 * A full picture of the dock and not a change to an earlier one: the fields are required, and
 * absence is told by null, as in `island` when there is no card. Fields are checked one by one;
 * that `editingDeliveryId` is among the `deliveries` is not part of the rule.
 */
const presentation = record({
  agent: agent as Rule<BrowserDockAgent>,
  agents: list<BrowserDockAgent>(agent, INPUT_LIMITS.agents),
  skills: list<BrowserDockSkill>(skill, BROWSER_DOCK_LIMITS.skills),
  mcpServers: list<BrowserDockMcpServer>(mcpServer, INPUT_LIMITS.mcpServers),
  /** The revision grows with every change of the text that the overlay did not make itself. */
  draft: record({ text: text(INPUT_LIMITS.messageText), revision: count }),
  /** Grows when the composer should take the focus. */
  focusRequest: count,
  sendShortcut: oneOf(['enter', 'meta-enter', 'ctrl-enter']),
  working: boolean,
  deliveries: list(queueDelivery, BROWSER_DOCK_LIMITS.deliveries),
  hold: nullable(queueHold),
  editingDeliveryId: nullable(identifier),
  canSteer: boolean,
  steerSupported: boolean,
  canRunAsTask: boolean,
  island: nullable(island),
  handoffPending: boolean,
  canHandoff: boolean,
});
export interface BrowserDockPresentation extends TypeOf<typeof presentation> {}
/**
 * The rule is for nesting in larger records, the predicate below for a plain yes or no. Both come
 * from one record, so they cannot disagree.
 */
export const browserDockPresentation: Rule<BrowserDockPresentation> = presentation;
export const isBrowserDockPresentation: Predicate<BrowserDockPresentation> = presentation.is;

/**
 * Plain field tables and not records, since `variants` takes the fields of each case and adds the
 * tag itself.
 */
const draftText = { text: text(INPUT_LIMITS.messageText) };
const delivery = { deliveryId: identifier };
/**
 * The `type` decides which fields are wanted: `{ type: 'steer', deliveryId: 'd1' }` fits, and
 * `stop` needs nothing besides its type. `cancel` is about one delivery, `cancel-edit` and `stop`
 * name none. `reorder` sends the list of ids and not a move from one place to another. Prompt and
 * approval answers carry the `requestId` but not the `attempt` of the card.
 */
const actions = variants('type', {
  'value-change': draftText,
  send: draftText,
  steer: delivery,
  'run-as-task': delivery,
  cancel: delivery,
  edit: delivery,
  reorder: { deliveryIds: list(identifier, BROWSER_DOCK_LIMITS.deliveries) },
  'dismiss-reply': { id: identifier },
  'answer-prompt': { requestId, answers: promptAnswers },
  'respond-approval': { requestId, decision: oneOf(['accept', 'decline']) },
  'select-agent': { agentId: identifier },
  /** The system opens it, so nothing but a web address may pass. */
  'open-link': { url: where(text(INPUT_LIMITS.browserUrl), isWebAddress) },
  stop: {},
  'cancel-edit': {},
  handoff: {},
  'open-chat': {},
});
export type BrowserDockAction = TypeOf<typeof actions>;
export const browserDockAction: Rule<BrowserDockAction> = actions;
export const isBrowserDockAction: Predicate<BrowserDockAction> = actions.is;
