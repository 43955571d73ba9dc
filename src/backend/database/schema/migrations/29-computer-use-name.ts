import { createTevuLogger } from '../../../core/logger.ts';
import { requiredStringColumn } from '../../rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';

const TAKEN = 'computer_use';
const logger = createTevuLogger('database');

/** Computer use brings a server of its own under this name, and agent programs tell servers apart by name only. */
export const computerUseName: SchemaMigration = {
  version: 29,
  up: (connection) => {
    const servers = connection.rows('SELECT mcp_server_id, name FROM projection_mcp_servers');
    const names = new Set(servers.map((row) => requiredStringColumn(row, 'name').toLowerCase()));
    for (const row of servers) {
      const from = requiredStringColumn(row, 'name');
      if (from.toLowerCase() !== TAKEN) continue;
      let number = 2;
      while (names.has(`${TAKEN}_${number}`)) number += 1;
      const to = `${TAKEN}_${number}`;
      names.add(to);
      connection.run(
        'UPDATE projection_mcp_servers SET name = ? WHERE mcp_server_id = ?',
        to,
        requiredStringColumn(row, 'mcp_server_id'),
      );
      logger.warn('Renamed a saved MCP server, because Computer Use now uses its name.', { from, to });
    }
  },
};
