/*
 * Lists shared tables with 'query' and deletes one with 'scoped'.
 */
import { request } from './endpoint.ts';

export const sharedTablesEndpoints = {
  listTables: request('query', 'any'),
  deleteTable: request('scoped', 'any'),
} as const;
