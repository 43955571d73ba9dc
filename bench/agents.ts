/*
 * Fills a fresh database in a temporary folder with a hundred agents, then times single title
 * changes on the store and reports a value near the slow end. The filling happens before the
 * measuring callback gets the store, so it is not part of the figure. The callback is synchronous,
 * and the database is open only while it runs.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { agentFolders } from '../src/backend/agent/roster/agent-folders.ts';
import type { AgentStore } from '../src/backend/agent/roster/agent-store.ts';
import { createAgents } from '../src/backend/agent/roster/agents.ts';
import { runCauseEffect } from '../src/backend/core/effect-boundary.ts';
import { TevuDatabase } from '../src/backend/database/tevu-database.ts';
import type { Scenario } from './scenario.ts';

const AGENTS = 100;
const TEXT = 'Reads the reports of the week, compares them with the plan and writes down what is late. '.repeat(20);

/** A full house in which everybody has a long description and a chat. */
const withAgents = async (measure: (agents: AgentStore) => number): Promise<number> => {
  const userData = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  const database = new TevuDatabase({ userDataPath: userData });
  try {
    const { store, workspaces } = createAgents(database, agentFolders({ userData, home: join(userData, 'Tevu') }));
    for (let number = 0; number < AGENTS; number += 1) {
      const face = { avatarSeed: randomUUID(), avatarHue: null };
      const { id } = await runCauseEffect(workspaces.create({ name: `Agent ${number}`, description: TEXT, ...face }));
      store.ensureThreadIdNow(id);
    }
    return measure(store);
  } finally {
    // Closed before the removal, so that no open database file lies in the folder while it is
    // deleted.
    database.close();
    await rm(userData, { recursive: true });
  }
};

export const scenarios: readonly Scenario[] = [
  {
    name: 'with 100 agents, a change of one is stored',
    limit: 20,
    unit: 'ms',
    run: () =>
      withAgents((agents) => {
        // Of 300 sorted times, the one at index floor(300 * 0.95) = 285 is reported. The lookup in
        // the list comes before the clock starts, so only the update counts.
        const times = Array.from({ length: 300 }, (_, number) => {
          const agentId = agents.list()[number % AGENTS]?.id ?? '';
          const start = performance.now();
          agents.update({ agentId, title: `Title ${number}` });
          return performance.now() - start;
        });
        // The time that 95 of 100 changes stay under.
        return times.sort((one, other) => one - other)[Math.floor(times.length * 0.95)] ?? Number.POSITIVE_INFINITY;
      }),
  },
];
