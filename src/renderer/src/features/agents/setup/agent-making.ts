import type { LockableProfileField } from '@tevu/contracts/agent-profiles';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createMemo, createSignal } from 'solid-js';
import { agentsPort, appPort } from '../../../ports.ts';
import { createScopeGuard } from '../../../scope-guard.ts';
import { useComposers } from '../../composer/composers-context.tsx';
import { agentChat } from '../../conversation/model/chat-target.ts';
import { useSetup } from '../../onboarding/setup-context.tsx';
import { useServers } from '../../servers/servers-context.tsx';
import { useSidebar } from '../../sidebar/sidebar-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useNavigation } from '../../workspace/navigation-context.tsx';
import {
  type AgentDraft,
  changedDraftFields,
  createFirstAgentDraft,
  draftFromProfile,
  profileFromDraft,
  type RuntimeChoice,
  readyAgentDraft,
  uniqueName,
} from '../agent-profile-draft.ts';
import { createAgentTemplateAdd } from '../agent-template-add.ts';
import type { ReadyAgent } from '../ready-agents.ts';
import { createProfileSubmissions } from './profile-submissions.ts';
import type { Failure } from './setup-failure.tsx';
import { startingModel } from './starting-model.ts';

/** One pass through the making of an agent, from the first words to its chat. It ends with the screen. */
export const createAgentMaking = (sectionId: string | null) => {
  const { t } = useText();
  const agents = useAgents();
  const { selectAgent } = useNavigation();
  const { focusComposer } = useComposers();
  const { applySidebarLayoutAction, takeSidebarLayout } = useSidebar();
  const templates = createAgentTemplateAdd();
  const setup = useSetup();
  const server = useServers().activeServer()!;
  const isCurrent = createScopeGuard();
  const submissionOf = createProfileSubmissions();
  const takenNames = () => agents.agentList().map(({ name }) => name);
  /** For an agent that the person does not name. Fixed, so that saving again is the same save. */
  const fallbackName = uniqueName(t('agent.setup.nameFallback'), takenNames());

  const [step, setStep] = createSignal<'prompt' | 'drafting' | 'review'>('prompt');
  const [prompt, setPrompt] = createSignal('');
  const [draft, setDraft] = createSignal<AgentDraft>(createFirstAgentDraft(sectionId));
  const [edited, setEdited] = createSignal<readonly LockableProfileField[]>([]);
  const [isDrafted, setDrafted] = createSignal(false);
  const [isRedrafting, setRedrafting] = createSignal(false);
  const [fullAccess, setFullAccess] = createSignal(false);
  const [failure, setFailure] = createSignal<Failure | null>(null);

  const [chosenRuntime, setRuntime] = createSignal<RuntimeChoice | null>(null);
  const runtime = createMemo(() => chosenRuntime() ?? startingModel(agents.modelOptions() ?? [], setup.setupState()));

  const updateDraft = (changes: Partial<AgentDraft>): void => {
    const next = { ...draft(), ...changes };
    const changed = new Set([...edited(), ...changedDraftFields(draft(), next)]);
    // Every agent has a name: an empty field asks for one.
    if (next.name.trim() === '') changed.delete('name');
    setEdited([...changed]);
    setDraft(next);
  };

  /** The person knows the face by now, and may have asked from within a section. */
  const settled: readonly LockableProfileField[] = [
    'avatarSeed',
    'avatarHue',
    ...(sectionId === null ? [] : (['sectionId'] as const)),
  ];
  /** Grows whenever the person turns to something else: what was asked before then comes too late. */
  let attempt = 0;
  const generate = async (words: string, isRefinement: boolean): Promise<boolean> => {
    attempt += 1;
    const mine = attempt;
    const known =
      isRefinement || edited().length > 0 ? { draft: profileFromDraft(draft(), fallbackName), locked: [...edited()] } : {};
    setFailure(null);
    try {
      const profile = await agentsPort().agent.generateProfile({ prompt: words, ...known, ...runtime() }, server.id);
      if (!isCurrent() || mine !== attempt) return false;
      // Also what the person changed while it was being written.
      setDraft(draftFromProfile(draft(), profile, [...edited(), ...settled], takenNames()));
      setDrafted(true);
      return true;
    } catch (reason) {
      if (isCurrent() && mine === attempt) setFailure({ reason, fallback: 'agent.error.draftFailed' });
      return false;
    }
  };

  const review = (): void => {
    setFailure(null);
    setStep('review');
  };
  const takeReadyAgent = (agent: ReadyAgent): void => {
    const ready = readyAgentDraft(agent, draft().sectionId);
    setDraft({ ...ready, name: uniqueName(ready.name, takenNames()) });
    setEdited([]);
    review();
  };
  const openChat = (agentId: string): void => {
    agents.setCreatingAgent(false);
    selectAgent(agentId);
    focusComposer(agentChat(server.id, agentId));
  };

  return {
    step,
    prompt,
    setPrompt,
    draft,
    updateDraft,
    /** What the person changed by hand: a profile that is written anew leaves it alone. */
    edited,
    isDrafted,
    isRedrafting,
    fallbackName,
    /** Null as long as no model is there. */
    runtime,
    setRuntime,
    /** Only the owner of a computer may let an agent work on it without asking. */
    mayAllowAll: server.kind === 'local',
    fullAccess,
    setFullAccess,
    failure,

    draftFromPrompt: async (): Promise<void> => {
      setStep('drafting');
      const isDone = await generate(prompt(), false);
      if (step() === 'drafting') setStep(isDone ? 'review' : 'prompt');
    },
    redraft: async (wish: string): Promise<boolean> => {
      setRedrafting(true);
      const isDone = await generate(wish, true);
      setRedrafting(false);
      return isDone;
    },
    /** Words that were meant for the drafting are not typed twice. */
    fillInByHand: (): void => {
      if (draft().purpose === '') setDraft({ ...draft(), purpose: prompt().trim() });
      review();
    },
    takeReadyAgent,
    exampleSettings: templates.settings,
    editExample: (agent: ReadyAgent): void => {
      setRuntime((chosen) => templates.runtime() ?? chosen);
      takeReadyAgent(agent);
    },
    /** A failure is the caller's to show. */
    addExample: async (example: ReadyAgent): Promise<void> => {
      if (agents.creatingAgent()) return;
      const { sectionId: wanted } = draft();
      agents.setCreatingAgent(true);
      try {
        const agent = await templates.add(example);
        if (!agent || !isCurrent()) return;
        if (wanted !== null) {
          await applySidebarLayoutAction({ type: 'assign', agentId: agent.id, sectionId: wanted }).catch((error: unknown) =>
            toast.error(t('agent.example.sectionFailed'), { error, fallback: t('agent.error.hiddenFailed') }),
          );
        }
        if (isCurrent()) openChat(agent.id);
      } finally {
        if (isCurrent()) agents.setCreatingAgent(false);
      }
    },
    goBack: (): void => {
      attempt += 1;
      setFailure(null);
      setStep('prompt');
    },

    create: async (): Promise<void> => {
      if (agents.creatingAgent()) return;
      const submission = submissionOf(profileFromDraft(draft(), fallbackName), runtime(), chosenRuntime() !== null);
      agents.setCreatingAgent(true);
      setFailure(null);
      try {
        const { agent, layout } = await agentsPort().agent.saveProfile(submission, server.id);
        if (fullAccess()) {
          await appPort()
            .setApprovalMode({ agentId: agent.id, approvalMode: 'full' })
            .catch((error: unknown) =>
              toast.error(t('agent.setup.allowAllFailed', { name: agent.name }), {
                error,
                fallback: t('agent.error.hiddenFailed'),
              }),
            );
        }
        const { provider, model } = submission;
        // It only spares the person a choice next time.
        if (provider && !setup.setupState()?.completed)
          setup.saveSetup({ preferredProvider: provider, preferredModel: model ?? null }).catch(() => {});
        if (!isCurrent()) return;
        agents.takeAgent(agent);
        takeSidebarLayout(layout);
        openChat(agent.id);
      } catch (reason) {
        if (isCurrent()) setFailure({ reason, fallback: 'agent.error.createFailed' });
      } finally {
        if (isCurrent()) agents.setCreatingAgent(false);
      }
    },
  };
};
export type AgentMaking = ReturnType<typeof createAgentMaking>;
