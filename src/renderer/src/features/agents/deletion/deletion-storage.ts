/**
 * Agents that a person has deleted and can still have back. They are kept on this computer until the one or the other is certain,
 * so a window that closes meanwhile changes nothing: the next one goes on. A kept deletion deletes an agent, so one that was taken
 * back must be gone for good once that is said.
 */
import { avatarHue, avatarSeed } from '@tevu/contracts/agents';
import { anyText, nullable, REFUSED, type Rule, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import { answerOf, committed } from '../../../indexed-database.ts';

const DATABASE = 'tevu:agent-deletions';
const DELETIONS = 'deletions';

const agentDeletion = record({
  serverId: anyText,
  /** As much of the agent as it takes to offer it back. */
  agent: record({
    id: anyText,
    name: anyText,
    title: anyText,
    avatarSeed,
    avatarHue: nullable(avatarHue),
    avatarUrl: nullable(anyText),
  }),
});
export interface AgentDeletion extends TypeOf<typeof agentDeletion> {}
const rule: Rule<AgentDeletion> = agentDeletion;

const keyOf = ({ serverId, agent }: AgentDeletion): IDBValidKey => [serverId, agent.id];

const inStore = async <Answer>(work: (store: IDBObjectStore) => IDBRequest<Answer>): Promise<Answer> => {
  const opening = indexedDB.open(DATABASE, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(DELETIONS);
  const database = await answerOf(opening);
  try {
    const transaction = database.transaction(DELETIONS, 'readwrite', { durability: 'strict' });
    const end = committed(transaction);
    const answer = await answerOf(work(transaction.objectStore(DELETIONS)));
    await end;
    return answer;
  } finally {
    database.close();
  }
};

export const keepDeletion = async (deletion: AgentDeletion): Promise<void> => {
  await inStore((store) => store.put(deletion, keyOf(deletion)));
};
export const dropDeletion = (deletion: AgentDeletion): Promise<void> => inStore((store) => store.delete(keyOf(deletion)));
export const isKeptDeletion = async (deletion: AgentDeletion): Promise<boolean> =>
  (await inStore((store) => store.count(keyOf(deletion)))) > 0;
export const keptDeletions = async (serverId: string): Promise<AgentDeletion[]> => {
  const kept = await inStore((store) => store.getAll());
  return kept.flatMap((value) => {
    const deletion = rule.read(value);
    return deletion === REFUSED || deletion.serverId !== serverId ? [] : [deletion];
  });
};
