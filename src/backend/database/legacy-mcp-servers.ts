import { currentAndLegacy } from '@tevu/contracts/legacy-names';
import { BUILT_IN_MCP_SERVER_IDS } from '@tevu/contracts/mcp-servers';
import type { Connection } from './connection.ts';

/** The application's own MCP servers keep their settings under the names of this build. Answers how many were renamed. */
export const renameLegacyMcpServerIds = (connection: Connection): number => {
  const has = (id: string) => connection.row('SELECT 1 FROM projection_mcp_servers WHERE mcp_server_id = ?', id) !== null;
  const renamed = BUILT_IN_MCP_SERVER_IDS.map(currentAndLegacy).filter(([current, legacy]) => has(legacy) && !has(current));
  for (const [current, legacy] of renamed) {
    connection.run('UPDATE projection_mcp_servers SET mcp_server_id = ? WHERE mcp_server_id = ?', current, legacy);
  }
  return renamed.length;
};
