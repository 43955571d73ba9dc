/**
 * The island: a small overlay at the top of the screen. The main window tells it the one thing to show, and what the person
 * does on it comes back as an action.
 */
import { avatarHue } from './agents.ts';
import {
  boolean,
  count,
  filled,
  finite,
  flag,
  identifier,
  integer,
  list,
  mapOf,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  requestId,
  type TypeOf,
  text,
  time,
  variants,
  visible,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/** Percent of the usual size. */
export const DYNAMIC_ISLAND_SIZE_LIMITS = {
  widthPercent: { minimum: 70, maximum: 150 },
  heightPercent: { minimum: 70, maximum: 150 },
} as const;
/** No count on the island grows wider than three digits. */
export const DYNAMIC_ISLAND_MAX_COUNT = 999;

/**
 * Both sizes get their range here straight from DYNAMIC_ISLAND_SIZE_LIMITS, so a changed limit
 * there changes what this rule accepts without a second edit.
 */
const percent = ({ minimum, maximum }: { minimum: number; maximum: number }): Rule<number> => integer(minimum, maximum);
const preference = record({
  enabled: boolean,
  hapticsEnabled: boolean,
  /** Stays while nothing happens. */
  idleVisible: boolean,
  additionalDisplaysEnabled: boolean,
  widthPercent: percent(DYNAMIC_ISLAND_SIZE_LIMITS.widthPercent),
  heightPercent: percent(DYNAMIC_ISLAND_SIZE_LIMITS.heightPercent),
  /** By server id; `newServersVisible` decides for the others. */
  serverVisibility: mapOf(boolean),
  newServersVisible: boolean,
  friendMessagesVisible: boolean,
  updateReadyVisible: boolean,
});
/**
 * Derived from the record, so a field added there reaches the type, the rule and the predicate
 * together.
 */
export interface DynamicIslandPreference extends TypeOf<typeof preference> {}
export const dynamicIslandPreference: Rule<DynamicIslandPreference> = preference;
export const isDynamicIslandPreference: Predicate<DynamicIslandPreference> = preference.is;

const longId = text(160);
const shortId = text(80);
/**
 * Null has to be written out where there is nothing to say. Prompts, approvals, takeovers,
 * failures and friend messages share this limit of 600, so a change here touches them all.
 */
const detail = nullable(text(600));
const agentRecord = record({
  id: identifier,
  name: text(INPUT_LIMITS.agentName),
  avatarSeed: text(INPUT_LIMITS.identifier),
  avatarHue: nullable(avatarHue),
  avatarUrl: nullable(text(INPUT_LIMITS.avatarUrl)),
});
export interface IslandAgent extends TypeOf<typeof agentRecord> {}
/**
 * The annotation makes the types derived below speak of IslandAgent by name instead of repeating
 * its fields.
 */
const agent: Rule<IslandAgent> = agentRecord;

const question = record({
  id: text(INPUT_LIMITS.identifier),
  header: text(INPUT_LIMITS.promptHeader),
  question: text(INPUT_LIMITS.promptQuestion),
  isSecret: boolean,
  multiSelect: optional(boolean),
  options: nullable(
    list(
      record({
        label: text(INPUT_LIMITS.promptOptionLabel),
        description: text(INPUT_LIMITS.promptOptionDescription),
        recommended: flag,
      }),
      INPUT_LIMITS.promptOptions,
    ),
  ),
});
export interface IslandQuestion extends TypeOf<typeof question> {}
/**
 * The choice has the same limit as an option label, so the label of any option in a question fits
 * here uncut.
 */
const autoPick = record({
  state: oneOf(['armed', 'counting', 'done']),
  at: optional(shortId),
  minutes: finite,
  choice: text(INPUT_LIMITS.promptOptionLabel),
});
/** The answer that is given when nobody answers in time. */
export interface IslandAutoPick extends TypeOf<typeof autoPick> {}
/**
 * The number of questions has the same limit as the answers map further down, so a full prompt can
 * still be answered in one action.
 */
const prompt = record({
  requestId,
  agent,
  title: text(180),
  detail,
  questions: list<IslandQuestion>(question, INPUT_LIMITS.promptQuestions),
  autoPick: optional<IslandAutoPick>(autoPick),
});
export interface IslandPrompt extends TypeOf<typeof prompt> {}

/**
 * The limit holds for each list by itself: an approval can name 100 paths to read and another 100
 * to write.
 */
const paths = list(text(600), 100);
/**
 * The kind does not decide which texts are filled: command, cwd, reason and grantRoot must each be
 * present but may be null, so whoever shows an approval has to expect null in each of them.
 */
const approval = record({
  requestId,
  agent,
  approval: record({
    kind: oneOf(['command', 'file-change', 'permissions']),
    command: detail,
    cwd: detail,
    reason: detail,
    grantRoot: detail,
    permissions: nullable(record({ network: boolean, fileSystem: record({ read: paths, write: paths }) })),
    /** Something was cut: the person must read the whole in the chat before allowing it. */
    truncated: optional(boolean),
  }),
});
export interface IslandApproval extends TypeOf<typeof approval> {}

/**
 * The turn may be null here, while the action `stop-agent` requires one. Work without a turn id
 * therefore gives too little to build that action.
 */
const working = record({
  agent,
  task: text(600),
  turnId: nullable(longId),
  startedAt: optional(time),
  /** Where the running message stands in the agent's present batch of work. */
  queue: optional(record({ current: count, total: count })),
});
export interface IslandWork extends TypeOf<typeof working> {}
const message = record({ agent, messageId: longId, text: text(600), createdAt: time });
export interface IslandMessage extends TypeOf<typeof message> {}
const takeover = record({ agent, requestId, detail });
export interface IslandTakeover extends TypeOf<typeof takeover> {}
/**
 * Unlike in IslandWork, the turn must be known, because `open-failure` and `dismiss-failure` name
 * the failure by agent and turn.
 */
const failure = record({ agent, turnId: longId, detail });
export interface IslandFailure extends TypeOf<typeof failure> {}

/**
 * The owner, kind, chat and message ids are the four values that `open-friend-chat` sends back,
 * under the same rules, so they can be copied over unchanged.
 */
const friendRecord = record({
  /** The signed-in account whose chat it is. */
  ownerId: shortId,
  kind: oneOf(['friend', 'group']),
  chatId: shortId,
  messageId: shortId,
  sender: record({ id: shortId, name: text(INPUT_LIMITS.accountName) }),
  /** The name of a group. */
  group: nullable(text(INPUT_LIMITS.accountName)),
  /** Null where previews are off. */
  text: detail,
});
export interface IslandFriendMessage extends TypeOf<typeof friendRecord> {}
/**
 * A group has a name and a friend has none. With kind 'friend' and group null both sides are false
 * and the item passes; 'friend' with a name, or 'group' with null, is refused. Only null counts as
 * no name.
 */
const friend: Rule<IslandFriendMessage> = where<IslandFriendMessage>(
  friendRecord,
  (item) => (item.kind === 'group') === (item.group !== null),
);
const update = record({ version: shortId, state: oneOf(['ready', 'confirm', 'waiting']), agentsRunning: count });
export interface IslandUpdate extends TypeOf<typeof update> {}

/**
 * Spread into each mode, also into `idle`, so a reader can take serverId before it looks at the
 * mode.
 */
const server = { serverId: longId };
const waiting = { ...server, remainingCount: count, workingCount: optional(count) };
/**
 * The mode picks the one set of fields that is checked, so a presentation holds a single thing to
 * show. At most three agents are listed as working: with five at work, two stay outside the list,
 * and moreCount has room for such a number. The casts keep the named interfaces in the derived
 * type.
 */
const presentation = variants('mode', {
  idle: server,
  working: { ...server, working: list<IslandWork>(working, 3), moreCount: optional(count) },
  message: { ...server, unreadCount: count, message: message as Rule<IslandMessage> },
  question: { ...waiting, item: prompt as Rule<IslandPrompt> },
  approval: { ...waiting, item: approval as Rule<IslandApproval> },
  takeover: { ...server, item: takeover as Rule<IslandTakeover> },
  failed: { ...server, item: failure as Rule<IslandFailure> },
  friend: { ...server, item: friend, moreCount: count },
  update: { ...server, item: update as Rule<IslandUpdate> },
});
export type DynamicIslandPresentation = TypeOf<typeof presentation>;
export const dynamicIslandPresentation: Rule<DynamicIslandPresentation> = presentation;
export const isDynamicIslandPresentation: Predicate<DynamicIslandPresentation> = presentation.is;

/** The island answers every question with one text; it can neither skip one nor cancel. */
const answers = where(
  mapOf(
    list(text(INPUT_LIMITS.directMessageText), 1, { minimum: 1 }),
    INPUT_LIMITS.promptQuestions,
    text(INPUT_LIMITS.identifier),
  ),
  (given) => {
    // Each question id leads to a list of exactly one text, so flattening gives one text for each
    // question: { a: ['Yes'], b: ['No'] } becomes ['Yes', 'No'].
    const texts = Object.values(given).flat();
    // An empty map is refused, since it answers nothing. The sum, 5 in that example, limits all
    // answers together, on top of the limit that each text has; it counts UTF-16 units, so an
    // emoji outside the basic plane counts as two or more.
    return texts.length > 0 && texts.reduce((sum, answer) => sum + answer.length, 0) <= INPUT_LIMITS.promptAnswersTotalText;
  },
);
export const DYNAMIC_ISLAND_UPDATE_ANSWERS = ['accept', 'wait', 'now', 'later'] as const;
const ofAgent = { serverId: longId, agentId: longId };
/**
 * Builds on ofAgent, so an action about a turn also carries the server and the agent to which the
 * turn belongs.
 */
const ofTurn = { ...ofAgent, turnId: longId };
/**
 * Agents, turns and requests are named by id only. Whoever carries out an action must look up
 * their present state, which may have changed since the island showed it.
 */
const actions = variants('type', {
  'open-app': {},
  'open-island-settings': {},
  'hide-island': {},
  'open-friend-chat': { ownerId: shortId, kind: oneOf(['friend', 'group']), chatId: shortId, messageId: shortId },
  'respond-update': { answer: oneOf(DYNAMIC_ISLAND_UPDATE_ANSWERS) },
  'open-agent': ofAgent,
  'open-message': { ...ofAgent, messageId: longId },
  'send-message': {
    ...ofAgent,
    text: visible(INPUT_LIMITS.directMessageText),
    clientMessageId: filled(INPUT_LIMITS.identifier),
  },
  'stop-agent': ofTurn,
  'open-failure': ofTurn,
  'dismiss-failure': ofTurn,
  'review-attention': { ...ofAgent, requestId },
  'respond-approval': { ...ofAgent, requestId, decision: oneOf(['accept', 'decline']) },
  'answer-prompt': { ...ofAgent, requestId, answers },
});
export type DynamicIslandAction = TypeOf<typeof actions>;
export const dynamicIslandAction: Rule<DynamicIslandAction> = actions;
export const isDynamicIslandAction: Predicate<DynamicIslandAction> = actions.is;
