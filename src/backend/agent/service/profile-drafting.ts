import { randomUUID } from 'node:crypto';
import { type AgentProfileDraft, decodeAgentProfileDraft, type GenerateAgentProfile } from '@tevu/contracts/agent-profiles';
import { newAgentId, STARTER_PROMPT_LIMITS } from '@tevu/contracts/agents';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { SidebarSection } from '@tevu/contracts/sidebar-layout';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import { keepLockedFields } from '../roster/settings/locked-fields.ts';
import type { ProfileClients } from '../roster/settings/profile-clients.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { AgentOperationFailed, rewrap, sync } from './failures.ts';
import { startingRuntime } from './starting-runtime.ts';
import { generateText } from './text-generation.ts';

const PATIENCE_MS = 180_000;

export interface ProfileDrafting {
  /** Writes the profile of an agent out of what a person says about it. Nothing is saved. */
  generateProfile(
    request: GenerateAgentProfile,
    sections: readonly SidebarSection[],
  ): Effect.Effect<AgentProfileDraft, AgentOperationFailed>;
}

const INSTRUCTIONS = `You write the profile of an AI agent that a person wants to have. The agent works on the person's computer, uses tools and talks with them in a chat.

Answer with one JSON object and nothing else:
- "name": a short first name or a role of one or two words.
- "title": what the agent does, in two to five words.
- "description": the agent's instructions, addressed to it, at most ${INPUT_LIMITS.agentDescription - 200} characters: what it is for, how it works, and what it must ask about first. Add nothing that the person would have to know better, such as names, accounts or addresses.
- "sectionId": the id of the section of the sidebar in which the agent belongs, or null when none clearly fits.
- "starterPrompts": three first messages that the person could send to it, each at most ${STARTER_PROMPT_LIMITS.text} characters.

Write in the language of the person's request. Where there is a current profile, change only what the request asks for.`;

const text = { type: 'string' };
const SCHEMA = {
  type: 'object',
  properties: {
    name: text,
    title: text,
    description: text,
    sectionId: { type: ['string', 'null'] },
    starterPrompts: { type: 'array', items: text },
  },
  required: ['name', 'title', 'description', 'sectionId', 'starterPrompts'],
  additionalProperties: false,
};

/** Some programs put words or a code fence around the object. */
const objectIn = (answer: string): object => {
  try {
    return Object(JSON.parse(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1)));
  } catch {
    return {};
  }
};

export const profileDrafting = (
  { agents, preferredRuntime, providers }: AgentCollaborators,
  clients: ProfileClients<AgentProviderClient>,
): ProfileDrafting => {
  return {
    generateProfile: Effect.fn('AgentService.generateProfile')(function* (request, sections) {
      const { agentId, draft, prompt } = request;
      const preferred = yield* preferredRuntime;
      const { client, runtime } = yield* sync(() => {
        if (clients.busy) throw new Error(sourceText('error.agent.profileBusy'));
        const wish = agentId === undefined ? request : { ...agents.store.require(agentId), ...request };
        const offer = { models: providers.models.current, statuses: providers.status().providers ?? [] };
        const runtime = startingRuntime(wish, preferred, offer);
        return { runtime, client: providers.createProfileClient(runtime.provider) };
      });
      const { avatarHue = null, avatarSeed = newAgentId(randomUUID()), ...written } = draft ?? {};
      const asked = {
        model: runtime.model,
        effort: runtime.reasoningEffort,
        instructions: INSTRUCTIONS,
        prompt: JSON.stringify({ request: prompt, sections, currentProfile: draft ? written : null }),
        schema: SCHEMA,
      };
      const answer = yield* clients
        .run(client, () => rewrap(generateText(client, asked)))
        .pipe(
          Effect.timeoutOrElse({
            duration: PATIENCE_MS,
            orElse: () => Effect.fail(new AgentOperationFailed({ cause: new Error(sourceText('error.agent.profileTimedOut')) })),
          }),
        );
      return yield* sync(() => {
        const profile = decodeAgentProfileDraft({ sectionId: null, ...objectIn(answer), avatarHue, avatarSeed });
        const isSection = sections.some(({ id }) => id === profile.sectionId);
        return keepLockedFields({ ...profile, sectionId: isSection ? profile.sectionId : (draft?.sectionId ?? null) }, request);
      });
    }),
  };
};
