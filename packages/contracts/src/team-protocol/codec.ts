/**
 * Translates between the records of this build and those of a released protocol version. Whatever leaves is first cut to the keys
 * that the version lists and checked by its rules, so a record that gains a field changes nothing for an older peer.
 */
import { type AgentEvent, agentEvent } from '../agent-events.ts';
import { agentProviderName } from '../agent-providers.ts';
import { isProviderId } from '../agents.ts';
import { REFUSED, type Rule } from '../decoder-kit.ts';
import { expandChatTagReferences } from '../message-markers.ts';
import { type DynamicRecord, isDynamicRecord, isString } from '../runtime-values.ts';
import { type TeamRealtimeEvent, teamRealtimeEvent } from '../team-events.ts';
import { type Allows, keepConversationExtras, withConversationExtras, withMultiSelect } from './extras.ts';
import { optionalEvents } from './optional-events.ts';
import {
  hasPlainAnswer,
  hasPlainRequest,
  messageOrigin,
  newAgentModel,
  type ReleasedAnswer,
  type ReleasedBodies,
  type ReleasedRequest,
  releasedBodies,
} from './released/bodies.ts';
import { contextState, historyExtent, linkRecoveryNews, queueMarks, turnProgress } from './released/extras.ts';
import { providerProfile, type TeamProtocolVersion } from './versions.ts';
import { toCurrentAgentKeys, toWireAgentKeys } from './vocabulary.ts';

/** Who reads what is written. */
export interface Peer {
  readonly version: TeamProtocolVersion;
  readonly capabilities: ReadonlySet<string>;
}

/** What a host tells beside the events of its agents. */
export type HostNotice =
  | { type: 'queue-invalidated'; agentId: string }
  | { type: 'host-restart'; state: 'restarting' | 'updating'; version: string | null }
  | { type: 'machine-alert'; alertId: string; metric: 'disk' | 'memory' | 'cpu'; percent: number; level: number };
export type TeamEvent = AgentEvent | TeamRealtimeEvent | HostNotice;
/**
 * `satisfies` rejects a name that is no notice but not a gap: a new notice left out here compiles,
 * and decodeEvent then hands it to the agent and team rules instead of returning it as it was
 * read.
 */
const NOTICES: readonly string[] = ['queue-invalidated', 'host-restart', 'machine-alert'] satisfies HostNotice['type'][];

/**
 * One set of bodies per version, built at first use and kept as long as the module lives.
 */
const built = new Map<TeamProtocolVersion, ReleasedBodies>();
const bodiesOf = (version: TeamProtocolVersion): ReleasedBodies => {
  const known = built.get(version) ?? releasedBodies(providerProfile(version));
  built.set(version, known);
  return known;
};
/**
 * Version and capability must both hold. A peer of version 7 without `history-extent-v1` fails
 * allows(7, 'history-extent-v1') but passes allows(4), which names no capability.
 */
const allowsOf =
  ({ version, capabilities }: Peer): Allows =>
  (since, capability) =>
    version >= since && (capability === undefined || capabilities.has(capability));

/**
 * For requests and answers, where a refusal must stop the call. Events call their rules directly,
 * because there a refusal becomes null or `invalid` instead of an exception.
 */
const read = (rule: Rule<unknown>, value: unknown, sentence: string): unknown => {
  const result = rule.read(value);
  if (result === REFUSED) throw new Error(sentence);
  return result;
};
/**
 * Anything that is no record counts as an empty one, so the nested reads and spreads below need no
 * checks of their own and simply find nothing.
 */
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Tags become words for a peer that cannot draw them. */
const withoutTags = (value: unknown, key = ''): unknown => {
  // `key` is the name under which the string stands. Elements of a list are visited without one,
  // so a string directly in a list stays as it is, while a record in a list has its own `text` and
  // `preview` expanded.
  if (isString(value)) return key === 'text' || key === 'preview' ? expandChatTagReferences(value) : value;
  if (Array.isArray(value)) return value.map((element) => withoutTags(element));
  if (!isDynamicRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, withoutTags(part, name)]));
};
const toWire = (value: unknown, { capabilities }: Peer): unknown => {
  const wire = toWireAgentKeys(value);
  return capabilities.has('semantic-tags-v1') ? wire : withoutTags(wire);
};

/** A sign-in that the version cannot name must not cost the peer the whole status; a provider gets a name to be shown by. */
const preparedStatus = (given: unknown, { version }: Peer): unknown => {
  const status = recordOf(given);
  // Three kinds pass for every version, the rest only if the profile of this version has them.
  // Otherwise the whole `auth` is replaced, so no other field of it reaches the peer.
  const { authKind, isOpen } = providerProfile(version);
  const { kind } = recordOf(status.auth);
  const isKnown = ['unknown', 'signed-out', 'unsupported'].includes(String(kind)) || authKind.is(kind);
  const named = (provider: unknown) => {
    const { id } = recordOf(provider);
    // The looked-up name is only a default: the provider is spread after it, so a `displayName` of
    // its own wins. An id that is not known adds nothing.
    return { ...(isString(id) && isProviderId(id) && { displayName: agentProviderName(id) }), ...recordOf(provider) };
  };
  return {
    ...status,
    ...(!isKnown && { auth: { kind: 'unknown' } }),
    ...(isOpen && Array.isArray(status.providers) && { providers: status.providers.map(named) }),
  };
};

// Conversations, queues and snapshots, with what newer versions add to them.

type Complete = (projected: DynamicRecord, source: DynamicRecord, allows: Allows) => DynamicRecord;

/**
 * REFUSED stands for both cases, a peer that may not have the extent and a source without a
 * readable one. Either way the page goes on unchanged.
 */
const withExtent: Complete = (page, source, allows) => {
  const extent = allows(7, 'history-extent-v1') ? historyExtent.read(source.pageInfo) : REFUSED;
  return extent === REFUSED ? page : { ...page, pageInfo: { ...recordOf(page.pageInfo), ...extent } };
};
/**
 * Marks are matched by delivery id, not by position, so the projected list may differ from the
 * source in order or length. If an id occurs twice in the source, the last one counts.
 */
const withQueueMarks: Complete = (queue, source, allows) => {
  if (!allows(4)) return queue;
  const marks = new Map(listOf(source.deliveries).map((delivery) => [recordOf(delivery).id, queueMarks.read(delivery)]));
  const marked = (delivery: unknown) => ({ ...recordOf(delivery), ...recordOf(marks.get(recordOf(delivery).id)) });
  return { ...queue, deliveries: listOf(queue.deliveries).map(marked) };
};
/**
 * Prompts, unlike deliveries, are matched by position: the projected list must keep the order and
 * length of the source, or flags land on the wrong questions. A prompt without a counterpart keeps
 * its questions as they are.
 */
const withSnapshotExtras: Complete = (snapshot, source, allows) => {
  const prompts = listOf(source.pendingPrompts);
  const states = (value: unknown) =>
    listOf(value).flatMap((state) => {
      // The rule is applied to wire keys, hence the translation first. A state that it refuses is
      // dropped alone, and the rest of the list and the snapshot still go out.
      const known = contextState.read(toWireAgentKeys(state));
      return known === REFUSED ? [] : [known];
    });
  return {
    ...snapshot,
    ...(allows(7, 'prompt-multi-select-v1') && {
      pendingPrompts: listOf(snapshot.pendingPrompts).map((prompt, index) => ({
        ...recordOf(prompt),
        questions: withMultiSelect(recordOf(prompt).questions, recordOf(prompts[index]).questions),
      })),
    }),
    ...(allows(8, 'context-usage-v1') && {
      ...(source.contextStates !== undefined && { contextStates: states(source.contextStates) }),
      ...(source.threadContextStates !== undefined && { threadContextStates: states(source.threadContextStates) }),
    }),
  };
};

const ANSWER_EXTRAS: Partial<Record<ReleasedAnswer, Complete>> = {
  conversation: withConversationExtras,
  // Both steps read the same source, and the second only replaces `pageInfo`, so the messages
  // completed by the first are kept.
  conversationPage: (page, source, allows) => withExtent(withConversationExtras(page, source, allows), source, allows),
  directConversationPage: withExtent,
  queue: withQueueMarks,
};
/** By event: the part that has more to it, and how it gets that. */
const EVENT_EXTRAS: Readonly<Record<string, readonly [part: string, complete: Complete]>> = {
  conversation: ['snapshot', withConversationExtras],
  'conversation-page': ['page', ANSWER_EXTRAS.conversationPage!],
  'queue-changed': ['snapshot', withQueueMarks],
  'runtime-snapshot': ['snapshot', withSnapshotExtras],
};

// Requests and answers.

const REQUEST_EXTRAS: Partial<Record<ReleasedRequest, readonly [rule: Rule<unknown>, since: number, capability?: string]>> = {
  newAgent: [newAgentModel, 4, 'agent-create-model'],
  message: [messageOrigin, 5],
};
const REFUSED_REQUEST = 'Invalid team request.';
const REFUSED_ANSWER = 'Invalid team response.';

/**
 * Extras that the peer may not have are left out silently, but extras that it may have and that
 * break their rule refuse the whole request. So `newAgent` at version 4 without
 * `agent-create-model` yields an empty record, and `message` is read from version 5 on.
 */
const requestExtras = (name: ReleasedRequest, body: unknown, peer: Peer): DynamicRecord => {
  const [rule, since, capability] = REQUEST_EXTRAS[name] ?? [];
  if (rule === undefined || !allowsOf(peer)(since!, capability)) return {};
  return recordOf(read(rule, body, REFUSED_REQUEST));
};

/** Member to host. `body` holds the fields that do not stand in the address. */
export const encodeRequest = (name: ReleasedRequest, body: unknown, peer: Peer): DynamicRecord => {
  // The same test decides in decodeRequest, so a plain body passes both ways with its keys and
  // tags untouched.
  const wire = hasPlainRequest(name) ? body : toWire(body, peer);
  return {
    ...recordOf(read(bodiesOf(peer.version).requests[name], wire, REFUSED_REQUEST)),
    ...requestExtras(name, body, peer),
  };
};
export const decodeRequest = (name: ReleasedRequest, body: unknown, peer: Peer): DynamicRecord => {
  // The released rule comes first because it knows the wire keys. Translating before it would
  // offer it names that the version does not list.
  const released = read(bodiesOf(peer.version).requests[name], body, REFUSED_REQUEST);
  // A member that cannot write tags means what looks like one as words.
  const words = peer.capabilities.has('semantic-tags-v1') ? released : withoutTags(released);
  return {
    ...recordOf(hasPlainRequest(name) ? released : toCurrentAgentKeys(words)),
    ...requestExtras(name, body, peer),
  };
};

export const encodeAnswer = (name: ReleasedAnswer, value: unknown, peer: Peer): unknown => {
  // This has to happen before the released rule reads the status, since a refusal there throws and
  // the peer would get no status at all.
  const prepared = name === 'status' ? preparedStatus(value, peer) : value;
  const wire = hasPlainAnswer(name) ? prepared : toWire(prepared, peer);
  const projected = read(bodiesOf(peer.version).answers[name], wire, REFUSED_ANSWER);
  const complete = ANSWER_EXTRAS[name];
  // The extras come from `value`, not from `projected`, which has already been cut to the released
  // keys.
  return complete ? complete(recordOf(projected), recordOf(value), allowsOf(peer)) : projected;
};

/**
 * A member does not ask again what the host was allowed to add: whatever arrived is taken, subject
 * to the rules that read it.
 */
const keepAll: Allows = () => true;
const kept: Partial<Record<ReleasedAnswer, (projected: DynamicRecord, source: DynamicRecord) => DynamicRecord>> = {
  conversation: keepConversationExtras,
  conversationPage: (page, source) => withExtent(keepConversationExtras(page, source), source, keepAll),
  directConversationPage: (page, source) => withExtent(page, source, keepAll),
  queue: (queue, source) => withQueueMarks(queue, source, keepAll),
};
export const decodeAnswer = (name: ReleasedAnswer, value: unknown, version: TeamProtocolVersion): unknown => {
  const released = read(bodiesOf(version).answers[name], value, REFUSED_ANSWER);
  if (hasPlainAnswer(name)) return released;
  const current = toCurrentAgentKeys(released);
  // `value` is passed beside `current` because the released rule has removed the extra keys from
  // the latter. An answer without an entry in `kept` is returned as translated.
  return kept[name]?.(recordOf(current), recordOf(value)) ?? current;
};

// Events.

/** Null when the peer's version cannot carry the event, or does not know it. */
export const encodeEvent = (event: TeamEvent, peer: Peer): string | null => {
  const allows = allowsOf(peer);
  // A quiet turn leaves under a type of its own, whatever the peer's version. This must come
  // before the other branches, or it would go out as an ordinary `turn-completed`.
  if (event.type === 'turn-completed' && event.quiet) {
    const { agentId, threadId, turnId, status, origin } = event;
    return JSON.stringify({ type: 'quiet-turn-completed', agentId, threadId, turnId, status, origin });
  }
  // Optional events are written by their own rule alone, the same for all versions and without
  // translated keys.
  const optional = optionalEvents.get(event.type);
  if (optional) {
    const known = optional.read(event);
    return known === REFUSED ? null : JSON.stringify(known);
  }
  if (event.type === 'turn-progress' || event.type === 'link-recovery') {
    if (event.type === 'link-recovery' && !allows(8, 'link-recovery-v1')) return null;
    const known = (event.type === 'turn-progress' ? turnProgress : linkRecoveryNews).read(event);
    return known === REFUSED ? null : JSON.stringify(toWireAgentKeys(known));
  }
  const prepared = event.type === 'status' ? { ...event, status: preparedStatus(event.status, peer) } : event;
  // A version without this event and a rule that refuses it both end as REFUSED, so the caller
  // gets null for either.
  const known = bodiesOf(peer.version).events.get(event.type)?.read(toWire(prepared, peer)) ?? REFUSED;
  if (known === REFUSED) return null;
  if (event.type === 'prompt' && allows(7, 'prompt-multi-select-v1')) {
    return JSON.stringify({ ...recordOf(known), questions: withMultiSelect(recordOf(known).questions, event.questions) });
  }
  // TODO(browser): the secret that a takeover asks for, and why the page needs a person.
  const [part, complete] = EVENT_EXTRAS[event.type] ?? [];
  if (part === undefined || complete === undefined) return JSON.stringify(known);
  const projected = recordOf(known);
  const source = recordOf(recordOf(event)[part]);
  return JSON.stringify({ ...projected, [part]: complete(recordOf(projected[part]), source, allows) });
};

export type DecodedEvent =
  | { readonly kind: 'known'; readonly event: TeamEvent }
  /** Of a newer host. */
  | { readonly kind: 'unknown'; readonly type: string }
  | { readonly kind: 'invalid'; readonly type: string | null };

/** What arrived in the words of the application, with all that the host sent beside the released keys. */
const currentEvent = (type: string, value: DynamicRecord, version: TeamProtocolVersion): unknown => {
  // May return REFUSED, as may the released rule below. decodeEvent checks for it.
  const optional = optionalEvents.get(type);
  if (optional) return optional.read(value);
  // No released rule reads these two. They are judged only by the rules at the end of decodeEvent.
  if (type === 'turn-progress' || type === 'link-recovery') return toCurrentAgentKeys(value);
  // Relies on decodeEvent having found the type among the events of this version. Called with any
  // other type, this would throw.
  const released = bodiesOf(version).events.get(type)!.read(value);
  if (released === REFUSED) return REFUSED;
  const event = recordOf(toCurrentAgentKeys(released));
  const source = recordOf(value.snapshot ?? value.page);
  if (type === 'conversation') return { ...event, snapshot: keepConversationExtras(recordOf(event.snapshot), source) };
  if (type === 'conversation-page') return { ...event, page: kept.conversationPage!(recordOf(event.page), source) };
  if (type === 'queue-changed') return { ...event, snapshot: withQueueMarks(recordOf(event.snapshot), source, keepAll) };
  if (type === 'prompt') return { ...event, questions: withMultiSelect(event.questions, value.questions) };
  if (type !== 'runtime-snapshot') return event;
  // withSnapshotExtras yields context states in wire keys, so the snapshot is translated once more
  // after they are added.
  return { ...event, snapshot: toCurrentAgentKeys(withSnapshotExtras(recordOf(event.snapshot), source, keepAll)) };
};

export const decodeEvent = (value: unknown, version: TeamProtocolVersion): DecodedEvent => {
  // Bad input never throws here by a rule's refusal: it comes back as `invalid`, with the type if
  // one could be read. `unknown` is kept for types that no rule covers.
  if (!isDynamicRecord(value) || !isString(value.type)) return { kind: 'invalid', type: null };
  const { type } = value;
  const isCarried = type === 'turn-progress' || type === 'link-recovery' || bodiesOf(version).events.has(type);
  if (!isCarried && !optionalEvents.has(type)) return { kind: 'unknown', type };
  const event = currentEvent(type, value, version);
  if (event === REFUSED) return { kind: 'invalid', type };
  if (NOTICES.includes(type)) return { kind: 'known', event: event as HostNotice };
  if (type === 'quiet-turn-completed') {
    const turn = recordOf(event);
    // The order matters. `origin` stands before the spread, so one that was sent wins and a
    // missing one becomes `unknown`; `type` stands after it, so it replaces
    // `quiet-turn-completed`.
    const completed = agentEvent.read({ origin: 'unknown', ...turn, type: 'turn-completed', quiet: true });
    return completed === REFUSED ? { kind: 'invalid', type } : { kind: 'known', event: completed };
  }
  // The first rule that accepts wins, and its own result is returned rather than `event`.
  for (const rule of [agentEvent, teamRealtimeEvent] as readonly Rule<TeamEvent>[]) {
    const known = rule.read(event);
    if (known !== REFUSED) return { kind: 'known', event: known };
  }
  return { kind: 'invalid', type };
};
