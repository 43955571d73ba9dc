/*
 * Creates the tables for workflows: one row for the workflow itself, its nodes and edges as rows
 * of their own, and copies of the whole graph as versions. Nodes, edges and versions refer to
 * their workflow with a cascade, so where foreign keys are enforced they go when it is deleted.
 * The workflow id is part of the node and edge keys, so two workflows can use the same node id.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * An edge names its two nodes without a foreign key, so whoever writes the graph has to keep nodes
 * and edges matched. The index on versions ends in version_id so that versions with an equal
 * created_at still have a fixed order.
 */
export const workflows: SchemaMigration = {
  version: 38,
  tables: `
    CREATE TABLE IF NOT EXISTS workflows (
      workflow_id TEXT PRIMARY KEY NOT NULL,
      title TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      graph_revision INTEGER NOT NULL DEFAULT 0,
      next_run_number INTEGER NOT NULL DEFAULT 1,
      strokes_json TEXT NOT NULL DEFAULT '[]'
    );

    CREATE TABLE IF NOT EXISTS workflow_nodes (
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      node_id TEXT NOT NULL,
      position INTEGER NOT NULL,
      kind TEXT NOT NULL,
      x REAL NOT NULL,
      y REAL NOT NULL,
      width REAL,
      height REAL,
      font REAL,
      locked INTEGER NOT NULL DEFAULT 0,
      fields_json TEXT NOT NULL,
      schedule_json TEXT,
      PRIMARY KEY (workflow_id, node_id)
    );

    CREATE TABLE IF NOT EXISTS workflow_edges (
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      edge_id TEXT NOT NULL,
      position INTEGER NOT NULL,
      from_node_id TEXT NOT NULL,
      to_node_id TEXT NOT NULL,
      port_type TEXT NOT NULL,
      branch TEXT,
      PRIMARY KEY (workflow_id, edge_id)
    );

    CREATE TABLE IF NOT EXISTS workflow_versions (
      version_id TEXT PRIMARY KEY NOT NULL,
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      graph_revision INTEGER NOT NULL,
      kind TEXT NOT NULL,
      graph_json TEXT NOT NULL,
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS workflow_versions_recent
      ON workflow_versions (workflow_id, created_at DESC, version_id DESC);
  `,
};
