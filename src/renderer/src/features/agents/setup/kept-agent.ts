/** An agent that is half written. It outlives its screen and the application, until it is made or discarded. */
import { LOCKABLE_PROFILE_FIELDS } from '@tevu/contracts/agent-profiles';
import { avatarHue, avatarSeed, modelId, providerId, reasoningEffort } from '@tevu/contracts/agents';
import {
  anyText,
  boolean,
  identifier,
  list,
  nullable,
  oneOf,
  optional,
  REFUSED,
  type Rule,
  record,
} from '@tevu/contracts/decoder-kit';
import { answerOf, committed } from '../../../indexed-database.ts';
import type { AgentDraft, RuntimeChoice } from '../agent-profile-draft.ts';

export interface KeptAgent {
  /** What the person asked for in their own words. */
  readonly prompt: string;
  readonly draft: AgentDraft;
  /** What the person changed by hand: a profile that is written anew leaves it alone. */
  readonly edited: readonly (typeof LOCKABLE_PROFILE_FIELDS)[number][];
  /** A model wrote the profile. */
  readonly isDrafted: boolean;
  /** The person looks the agent over. */
  readonly isInReview: boolean;
  /** Null until the person chooses. */
  readonly runtime: RuntimeChoice | null;
}

const keptAgent: Rule<KeptAgent> = record({
  prompt: anyText,
  draft: record({
    name: anyText,
    title: anyText,
    purpose: anyText,
    avatarSeed,
    avatarHue: nullable(avatarHue),
    sectionId: nullable(identifier),
    starterPrompts: list(anyText),
  }),
  edited: list(oneOf(LOCKABLE_PROFILE_FIELDS)),
  isDrafted: boolean,
  isInReview: boolean,
  runtime: nullable(record({ provider: providerId, model: modelId, reasoningEffort: optional(reasoningEffort) })),
});

/** Somebody would miss it. */
export const isWorthKeeping = ({ prompt, draft, edited }: KeptAgent): boolean =>
  prompt.trim() !== '' || draft.purpose.trim() !== '' || edited.includes('name') || edited.includes('title');

const STORE = 'agents';
const open = (): Promise<IDBDatabase> => {
  const request = indexedDB.open('tevu:agents-being-made', 1);
  request.onupgradeneeded = () => void request.result.createObjectStore(STORE);
  return answerOf(request);
};

/** `place`: the space in which the agent is made, or a server without spaces. */
export const readKeptAgent = async (place: string): Promise<KeptAgent | null> => {
  const database = await open();
  try {
    const read = keptAgent.read(await answerOf(database.transaction(STORE).objectStore(STORE).get(place)));
    return read === REFUSED ? null : read;
  } finally {
    database.close();
  }
};
export const keepAgent = async (place: string, agent: KeptAgent | null): Promise<void> => {
  const database = await open();
  try {
    const transaction = database.transaction(STORE, 'readwrite', { durability: 'strict' });
    if (agent) transaction.objectStore(STORE).put(agent, place);
    else transaction.objectStore(STORE).delete(place);
    await committed(transaction);
  } finally {
    database.close();
  }
};
