import { join } from 'node:path';
import { temporaryDatabase } from '../../../database/testing/temporary-database.ts';
import type { TevuDatabase } from '../../../database/tevu-database.ts';
import { agentFolders } from '../agent-folders.ts';
import { type Agents, createAgents } from '../agents.ts';

export interface TemporaryAgents extends Agents {
  readonly database: TevuDatabase;
  /** The same data with nothing in memory, as after a restart. */
  readonly restarted: () => Agents;
}

/** Agents over a new database, for one test. */
export const temporaryAgents = (): TemporaryAgents => {
  const database = temporaryDatabase();
  const { userDataPath: userData } = database;
  const start = () => createAgents(database, agentFolders({ userData, home: join(userData, 'Tevu') }));
  return { ...start(), database, restarted: start };
};

export const face = { avatarSeed: 'fox', avatarHue: 30 } as const;
