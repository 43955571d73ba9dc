import type { LockableProfileField } from '@tevu/contracts/agent-profiles';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, createMemo, createSignal, on } from 'solid-js';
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
import { offerUndo } from '../deletion/undo-toast.tsx';
import type { ReadyAgent } from '../ready-agents.ts';
import { isWorthKeeping, type KeptAgent } from './kept-agent.ts';
import { useKeptAgent } from './kept-agent-context.ts';
import type { Failure } from './setup-failure.tsx';
import { startingModel } from './starting-model.ts';

/** The making of an agent, from the first words to its chat. What is written outlives the screen. */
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
  const takenNames = () => agents.agentList().map(({ name }) => name);
  /** For an agent that the person does not name. Fixed, so that saving again is the same save. */
  const fallbackName = uniqueName(t('agent.setup.nameFallback'), takenNames());

  const beginning = (): KeptAgent => ({
    prompt: '',
    draft: createFirstAgentDraft(sectionId),
    edited: [],
    isDrafted: false,
    isInReview: false,
    runtime: null,
  });
  const kept = useKeptAgent();
  const keep = kept.keeper();
  const known = kept.keptAgent();
  const [agent, setAgent] = createSignal<KeptAgent>(
    known && sectionId !== null ? { ...known, draft: { ...known.draft, sectionId } } : (known ?? beginning()),
  );
  const change = (changes: Partial<KeptAgent>): void => void setAgent((before) => ({ ...before, ...changes }));
  createEffect(on(agent, keep, { defer: true }));
  const draft = (): AgentDraft => agent().draft;
  const edited = (): readonly LockableProfileField[] => agent().edited;
  const setPrompt = (prompt: string): void => change({ prompt });
  const setRuntime = (runtime: RuntimeChoice | null): void => change({ runtime });

  const [isDrafting, setDrafting] = createSignal(false);
  const [isRedrafting, setRedrafting] = createSignal(false);
  const [fullAccess, setFullAccess] = createSignal(false);
  const [failure, setFailure] = createSignal<Failure | null>(null);

  const runtime = createMemo(() => agent().runtime ?? startingModel(agents.modelOptions() ?? [], setup.setupState()));

  const updateDraft = (changes: Partial<AgentDraft>): void => {
    const next = { ...draft(), ...changes };
    const changed = new Set([...edited(), ...changedDraftFields(draft(), next)]);
    // Every agent has a name: an empty field asks for one.
    if (next.name.trim() === '') changed.delete('name');
    change({ draft: next, edited: [...changed] });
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
    const written =
      isRefinement || edited().length > 0 ? { draft: profileFromDraft(draft(), fallbackName), locked: [...edited()] } : {};
    setFailure(null);
    try {
      const profile = await agentsPort().agent.generateProfile({ prompt: words, ...written, ...runtime() }, server.id);
      if (!isCurrent() || mine !== attempt) return false;
      // Also what the person changed while it was being written.
      change({ draft: draftFromProfile(draft(), profile, [...edited(), ...settled], takenNames()), isDrafted: true });
      return true;
    } catch (reason) {
      if (isCurrent() && mine === attempt) setFailure({ reason, fallback: 'agent.error.draftFailed' });
      return false;
    }
  };

  const review = (): void => {
    setFailure(null);
    change({ isInReview: true });
  };
  const takeReadyAgent = (example: ReadyAgent): void => {
    const ready = readyAgentDraft(example, draft().sectionId);
    change({ draft: { ...ready, name: uniqueName(ready.name, takenNames()) }, edited: [] });
    review();
  };
  const openChat = (agentId: string): void => {
    agents.setCreatingAgent(false);
    selectAgent(agentId);
    focusComposer(agentChat(server.id, agentId));
  };

  const offerBack = async (discarded: KeptAgent): Promise<void> => {
    if (!(await offerUndo(t('agent.setup.discarded'), { description: discarded.draft.name }))) return;
    const newer = kept.keptAgent();
    keep(discarded);
    if (!kept.isCurrent()) return;
    // The screen begins with what is kept.
    agents.closeAgentSetup();
    agents.openAgentSetup();
    // The person may have begun another one meanwhile.
    if (newer) await offerBack(newer);
  };

  return {
    step: (): 'prompt' | 'drafting' | 'review' => {
      if (isDrafting()) return 'drafting';
      return agent().isInReview ? 'review' : 'prompt';
    },
    prompt: () => agent().prompt,
    setPrompt,
    draft,
    updateDraft,
    /** What the person changed by hand: a profile that is written anew leaves it alone. */
    edited,
    isDrafted: () => agent().isDrafted,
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
      setDrafting(true);
      const isDone = await generate(agent().prompt, false);
      if (isDone) change({ isInReview: true });
      if (isDone || failure()) setDrafting(false);
    },
    redraft: async (wish: string): Promise<boolean> => {
      setRedrafting(true);
      const isDone = await generate(wish, true);
      setRedrafting(false);
      return isDone;
    },
    /** Words that were meant for the drafting are not typed twice. */
    fillInByHand: (): void => {
      if (draft().purpose === '') change({ draft: { ...draft(), purpose: agent().prompt.trim() } });
      review();
    },
    takeReadyAgent,
    exampleSettings: templates.settings,
    editExample: (example: ReadyAgent): void => {
      change({ runtime: templates.runtime() ?? agent().runtime });
      takeReadyAgent(example);
    },
    /** A failure is the caller's to show. */
    addExample: async (example: ReadyAgent): Promise<void> => {
      if (agents.creatingAgent()) return;
      const { sectionId: wanted } = draft();
      agents.setCreatingAgent(true);
      try {
        const added = await templates.add(example);
        if (!added || !isCurrent()) return;
        if (wanted !== null) {
          await applySidebarLayoutAction({ type: 'assign', agentId: added.id, sectionId: wanted }).catch((error: unknown) =>
            toast.error(t('agent.example.sectionFailed'), { error, fallback: t('agent.error.hiddenFailed') }),
          );
        }
        if (isCurrent()) openChat(added.id);
      } finally {
        if (isCurrent()) agents.setCreatingAgent(false);
      }
    },
    goBack: (): void => {
      attempt += 1;
      setFailure(null);
      setDrafting(false);
      change({ isInReview: false });
    },
    /** There is something that the person wrote or took. */
    isBegun: () => isWorthKeeping(agent()),
    discard: async (): Promise<void> => {
      const discarded = agent();
      attempt += 1;
      setFailure(null);
      setDrafting(false);
      setAgent(beginning());
      if (agents.agentList().length > 0) agents.closeAgentSetup();
      await offerBack(discarded);
    },

    create: async (): Promise<void> => {
      if (agents.creatingAgent()) return;
      const submission = kept.submissionOf(profileFromDraft(draft(), fallbackName), runtime(), agent().runtime !== null);
      agents.setCreatingAgent(true);
      setFailure(null);
      try {
        const { agent: made, layout } = await agentsPort().agent.saveProfile(submission, server.id);
        if (fullAccess()) {
          await appPort()
            .setApprovalMode({ agentId: made.id, approvalMode: 'full' })
            .catch((error: unknown) =>
              toast.error(t('agent.setup.allowAllFailed', { name: made.name }), {
                error,
                fallback: t('agent.error.hiddenFailed'),
              }),
            );
        }
        const { provider, model } = submission;
        // It only spares the person a choice next time.
        if (provider && !setup.setupState()?.completed)
          setup.saveSetup({ preferredProvider: provider, preferredModel: model ?? null }).catch(() => {});
        keep(null);
        if (!isCurrent()) return;
        agents.takeAgent(made);
        takeSidebarLayout(layout);
        openChat(made.id);
      } catch (reason) {
        if (isCurrent()) setFailure({ reason, fallback: 'agent.error.createFailed' });
      } finally {
        if (isCurrent()) agents.setCreatingAgent(false);
      }
    },
  };
};
export type AgentMaking = ReturnType<typeof createAgentMaking>;
