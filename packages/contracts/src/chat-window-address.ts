/** A chat window shows the same page as the main window; its address names the one chat that it is for. */
import { type ChatWindowTarget, chatWindowTargetRule } from './app-records.ts';

/** The query of the page's address. */
export const chatWindowQuery = ({ serverId, agentId }: ChatWindowTarget): string =>
  `?${new URLSearchParams({ window: 'chat', server: serverId, agent: agentId })}`;

/** Null in every other window. */
export const chatWindowTarget = (query: string): ChatWindowTarget | null => {
  const fields = new URLSearchParams(query);
  const target = { serverId: fields.get('server'), agentId: fields.get('agent') };
  return fields.get('window') === 'chat' && chatWindowTargetRule.is(target) ? target : null;
};
