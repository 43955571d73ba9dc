import type { SchemaMigration } from '../schema-migration.ts';

/** After every turn the oldest texts of tool steps give way to new ones: these indexes find and measure them without reading any. */
export const stepTextSizes: SchemaMigration = {
  version: 59,
  tables: `
    CREATE INDEX IF NOT EXISTS turn_step_io_sizes ON projection_turn_step_io (
      thread_id, turn_id, coalesce(octet_length(input_text), 0) + coalesce(octet_length(output_text), 0)
    ) WHERE coalesce(input_text, output_text) IS NOT NULL;
    CREATE INDEX IF NOT EXISTS turn_step_io_oldest ON projection_turn_step_io (created_at, thread_id, turn_id)
      WHERE coalesce(input_text, output_text) IS NOT NULL;
  `,
};
