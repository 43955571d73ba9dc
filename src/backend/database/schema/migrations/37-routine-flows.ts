import type { SchemaMigration } from '../schema-migration.ts';

/** Agents that continue after the agent of a routine. */
export const routineFlows: SchemaMigration = {
  version: 37,
  tables: `
    CREATE TABLE IF NOT EXISTS routine_flow_links (
      link_id TEXT PRIMARY KEY NOT NULL,
      routine_id TEXT NOT NULL REFERENCES projection_agent_routines (routine_id) ON DELETE CASCADE,
      from_agent_id TEXT NOT NULL,
      to_agent_id TEXT NOT NULL,
      instruction TEXT NOT NULL,
      created_at TEXT NOT NULL,
      UNIQUE (routine_id, from_agent_id, to_agent_id)
    );

    CREATE TABLE IF NOT EXISTS routine_flow_positions (
      canvas_agent_id TEXT NOT NULL,
      node_key TEXT NOT NULL,
      x REAL NOT NULL,
      y REAL NOT NULL,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (canvas_agent_id, node_key)
    );

    CREATE TABLE IF NOT EXISTS routine_flow_steps (
      step_id TEXT PRIMARY KEY NOT NULL,
      run_id TEXT NOT NULL REFERENCES projection_routine_runs (run_id) ON DELETE CASCADE,
      agent_id TEXT NOT NULL,
      delivery_id TEXT,
      -- Empty for a skipped step.
      input TEXT NOT NULL,
      output TEXT,
      status TEXT NOT NULL,
      error TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      UNIQUE (run_id, agent_id)
    );
    CREATE INDEX IF NOT EXISTS routine_flow_steps_running ON routine_flow_steps (step_id) WHERE status = 'running';
    CREATE INDEX IF NOT EXISTS routine_flow_steps_changed ON routine_flow_steps (updated_at);
    CREATE INDEX IF NOT EXISTS routine_runs_changed ON projection_routine_runs (updated_at);
  `,
};
