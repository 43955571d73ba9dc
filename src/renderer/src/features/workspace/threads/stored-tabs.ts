import { anyText, type Decoder, decoder, list, mapOf, nullable, type Rule, record } from '@tevu/contracts/decoder-kit';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';

/** The side threads that show as tabs of one agent. */
export interface ThreadTabs {
  readonly open: readonly string[];
  /** Null: the agent's own chat. */
  readonly active: string | null;
}
type AgentTabs = Readonly<Record<string, ThreadTabs>>;

const KEY = 'tevu:thread-tabs';
export const NO_TABS: ThreadTabs = { open: [], active: null };

const tabs: Rule<ThreadTabs> = record({ open: list(anyText), active: nullable(anyText) });
const decodeTabs: Decoder<Record<string, Record<string, ThreadTabs>>> = decoder(mapOf(mapOf(tabs)), 'Invalid thread tabs.');

const isEmpty = ({ open, active }: ThreadTabs): boolean => open.length === 0 && active === null;
const tidy = ({ open, active }: ThreadTabs): ThreadTabs => ({
  open: [...new Set(open.filter(Boolean))].slice(0, INPUT_LIMITS.agentTasks),
  active: active || null,
});
const filledOnly = (agents: AgentTabs): AgentTabs =>
  Object.fromEntries(Object.entries(agents).filter(([, kept]) => !isEmpty(kept)));

/** By server and agent. */
export const readThreadTabs = (storage: Storage = localStorage): Readonly<Record<string, AgentTabs>> => {
  try {
    const servers = Object.entries(decodeTabs(JSON.parse(storage.getItem(KEY) ?? '{}')));
    return Object.fromEntries(
      servers.map(([serverId, agents]) => [
        serverId,
        filledOnly(Object.fromEntries(Object.entries(agents).map(([agentId, kept]) => [agentId, tidy(kept)]))),
      ]),
    );
  } catch {
    return {};
  }
};

/** Changes one agent's entry only: other windows write their own. */
export const writeThreadTabs = (
  serverId: string,
  agentId: string,
  kept: ThreadTabs,
  storage: Storage = localStorage,
): AgentTabs => {
  const servers = readThreadTabs(storage);
  const agents = filledOnly({ ...servers[serverId], [agentId]: kept });
  try {
    storage.setItem(KEY, JSON.stringify({ ...servers, [serverId]: agents }));
  } catch {
    // The storage is full: the tabs stay until the window closes.
  }
  return agents;
};
