/** The released versions call agents bots. This turns whole values from the words of the application into theirs, and back. */
import { isDynamicRecord } from '../runtime-values.ts';

const KEYS: readonly (readonly [current: string, wire: string])[] = [
  ['agentId', 'botId'],
  ['agent', 'bot'],
  ['agents', 'bots'],
  ['ownerAgentId', 'ownerBotId'],
  ['typingAgentId', 'typingBotId'],
  ['senderAgentId', 'senderBotId'],
  ['recipientAgentId', 'recipientBotId'],
  ['recipientAgentIds', 'recipientBotIds'],
];
/** What an agent was made from is a listing of the marketplace, which was called an agent once. */
const SOURCE_KEY = 'marketplaceSource';
const SOURCE_KEYS: typeof KEYS = [['listingId', 'agentId']];
const KINDS: typeof KEYS = [['agent', 'bot']];
/** Their keys are ids and no words. */
const MAPS_BY_ID: ReadonlySet<string> = new Set(['references', 'responses', 'answers', 'agentAssignments']);

type Words = ReadonlyMap<string, string>;
interface Dictionary {
  readonly keys: Words;
  readonly sourceKeys: Words;
  readonly kinds: Words;
}
const toWire: Dictionary = { keys: new Map(KEYS), sourceKeys: new Map(SOURCE_KEYS), kinds: new Map(KINDS) };
const reversed = (words: typeof KEYS): Words => new Map(words.map(([current, wire]) => [wire, current]));
const toCurrent: Dictionary = { keys: reversed(KEYS), sourceKeys: reversed(SOURCE_KEYS), kinds: reversed(KINDS) };

const walk = (value: unknown, dictionary: Dictionary, key: string): unknown => {
  if (typeof value === 'string') return key === 'kind' ? (dictionary.kinds.get(value) ?? value) : value;
  if (Array.isArray(value)) return value.map((element) => walk(element, dictionary, key));
  if (!isDynamicRecord(value)) return value;
  if (MAPS_BY_ID.has(key)) {
    return Object.fromEntries(Object.entries(value).map(([name, element]) => [name, walk(element, dictionary, '')]));
  }
  const words = key === SOURCE_KEY ? dictionary.sourceKeys : dictionary.keys;
  return Object.fromEntries(
    Object.entries(value).map(([name, element]) => [words.get(name) ?? name, walk(element, dictionary, name)]),
  );
};

/** Both copy the value. */
export const toWireAgentKeys = (value: unknown): unknown => walk(value, toWire, '');
export const toCurrentAgentKeys = (value: unknown): unknown => walk(value, toCurrent, '');
