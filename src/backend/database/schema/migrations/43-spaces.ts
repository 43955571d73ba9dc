/*
 * Makes the space tables through createSpaceTables, which migration 56 calls again.
 */
import type { SchemaMigration } from '../schema-migration.ts';
import { createSpaceTables } from '../spaces.ts';

export const spaces: SchemaMigration = { version: 43, up: createSpaceTables };
