import type { AgentDefaults, AgentSummary } from '@tevu/contracts/agents';
import type { AgentMemories } from '../../neighbours/memories.ts';
import type { SessionContext } from '../turns/collaborators.ts';
import { developerInstructions, type HomeSkill, type VaultState } from './developer-instructions.ts';
import { memoryContext } from './memory-context.ts';
import type { SectionTeammates } from './section-teammates.ts';

/** What instructions tell about. */
export interface InstructionSources {
  readonly sharedRoot: () => string;
  readonly agentDefaults: () => AgentDefaults;
  readonly sectionTeammates: (agentId: string) => SectionTeammates | null;
  readonly isServerHost: boolean;
  /** Null while agents have no memories. */
  readonly memories: () => AgentMemories | null;
  /** Null while there is no vault. */
  readonly vault: () => VaultState | null;
  readonly automationCommand: (agentId: string) => string | null;
  readonly homeSkills: (agent: AgentSummary) => Promise<readonly HomeSkill[]>;
}

/**
 * Claude is told memories and teammates with its turns: a change of them in the instructions would make its program write the
 * whole conversation into the prompt cache again.
 */
const isToldWithTurns = ({ provider }: AgentSummary): boolean => provider === 'claude';

/** The fields of a new or resumed session that tell its program about the agent. */
export const sessionInstructions =
  ({
    sharedRoot,
    agentDefaults,
    isServerHost,
    memories,
    vault,
    automationCommand,
    homeSkills,
    ...sources
  }: InstructionSources): SessionContext['instructions'] =>
  async (agent, { isSideThread }) => {
    const known = memories();
    const remembered = known && memoryContext(known, agent.id);
    const sectionTeammates = sources.sectionTeammates(agent.id);
    const isWithTurns = isToldWithTurns(agent);
    const text = developerInstructions(agent, {
      sharedRoot: sharedRoot(),
      agentDefaults: agentDefaults(),
      isSideThread,
      isServerHost,
      vault: vault(),
      automationCommand: automationCommand(agent.id),
      homeSkills: await homeSkills(agent),
      memories: isWithTurns ? null : remembered,
      sectionTeammates: isWithTurns ? null : sectionTeammates,
    });
    if (!isWithTurns) return { developerInstructions: text };
    return { developerInstructions: text, sectionTeammates, ...(remembered && { memoryContext: remembered }) };
  };
