import type { Connection } from '../../database/connection.ts';
import { deleteAggregateHistory } from '../../database/event-history.ts';
import { requiredStringColumn } from '../../database/rows.ts';

/** By the agent; what hangs on these rows goes with them. The figures of its usage stay, because the computer's own sums need them. */
const OWNED = [
  'projection_channel_contexts',
  'projection_messaging_threads',
  'projection_agent_memories',
  'agent_memory_journal',
  'projection_agent_routines',
  'projection_routine_runs',
  'routine_flow_steps',
  'agent_waits',
  'project_agents',
] as const;

/** Deletes everything that the database holds of an agent, but for its mail, which has an owner of its own, and the roster. */
export const deleteAgentRows = (connection: Connection, agentId: string): void => {
  const threadIds = connection
    .rows('SELECT thread_id FROM projection_threads WHERE agent_id = ?', agentId)
    .map((row) => requiredStringColumn(row, 'thread_id'));
  for (const table of OWNED) connection.run(`DELETE FROM ${table} WHERE agent_id = ?`, agentId);
  connection.run('DELETE FROM routine_flow_links WHERE from_agent_id = :agentId OR to_agent_id = :agentId', { agentId });
  connection.run('DELETE FROM routine_flow_positions WHERE canvas_agent_id = ?', agentId);
  // Its own chat goes by the agent's id, a side thread by that id, a mark and its own.
  connection.run(`DELETE FROM message_pins WHERE owner_id = :agentId OR owner_id LIKE :agentId || ':thread:%'`, { agentId });
  connection.run(
    'DELETE FROM projection_turn_step_io WHERE thread_id IN (SELECT value FROM json_each(?))',
    JSON.stringify(threadIds),
  );
  connection.run('DELETE FROM projection_threads WHERE agent_id = ?', agentId);
  deleteAggregateHistory(connection, 'thread', threadIds);
  deleteAggregateHistory(connection, 'agent-model', [agentId]);
  connection.run(`DELETE FROM project_resource_ownership WHERE kind = 'agent' AND resource_id = ?`, agentId);
};
