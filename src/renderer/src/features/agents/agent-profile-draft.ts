import type { AgentProfileDraft, LockableProfileField } from '@tevu/contracts/agent-profiles';
import type { AvatarHue, ModelId, ProviderId, ReasoningEffort } from '@tevu/contracts/agents';
import { cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { currentText } from '@tevu/ui/text.tsx';
import type { ReadyAgent } from './ready-agents.ts';

/** What an agent runs on. */
export interface RuntimeChoice {
  readonly provider: ProviderId;
  readonly model: ModelId;
  /** The model's own, when absent. */
  readonly reasoningEffort?: ReasoningEffort | undefined;
}

/** An agent that is being made. */
export interface AgentDraft {
  readonly name: string;
  readonly title: string;
  /** Its instructions: the description of its profile. */
  readonly purpose: string;
  readonly avatarSeed: string;
  readonly avatarHue: AvatarHue | null;
  readonly sectionId: string | null;
  readonly starterPrompts: readonly string[];
}

/** Faces that a new agent may begin with, in other colours than the ready agents beside it. */
const FIRST_FACES = [24, 33, 36, 47, 62, 63, 66, 67, 81, 83, 85, 87, 96, 103, 117].map((number) => `face-${number}`);

export const createFirstAgentDraft = (sectionId: string | null, random = Math.random): AgentDraft => ({
  name: '',
  title: '',
  purpose: '',
  avatarSeed: FIRST_FACES[Math.floor(random() * FIRST_FACES.length)]!,
  avatarHue: null,
  sectionId,
  starterPrompts: [],
});

export const readyAgentDraft = (agent: ReadyAgent, sectionId: string | null): AgentDraft => {
  const { t } = currentText();
  return {
    name: t(agent.name),
    title: t(agent.title),
    purpose: t(agent.purpose),
    avatarSeed: agent.avatarSeed,
    avatarHue: agent.avatarHue,
    sectionId,
    starterPrompts: agent.starterPrompts.map((key) => t(key)),
  };
};

/** `fallbackName` is for an agent that the person does not name. */
export const profileFromDraft = (draft: AgentDraft, fallbackName: string): AgentProfileDraft => {
  return {
    name: draft.name.trim() || fallbackName,
    title: draft.title.trim(),
    description: draft.purpose.trim() || currentText().t('agent.default.description'),
    avatarSeed: draft.avatarSeed,
    avatarHue: draft.avatarHue,
    sectionId: draft.sectionId,
    starterPrompts: [...draft.starterPrompts],
  };
};

const DRAFT_FIELDS = {
  name: 'name',
  title: 'title',
  description: 'purpose',
  avatarSeed: 'avatarSeed',
  avatarHue: 'avatarHue',
  sectionId: 'sectionId',
} as const satisfies Record<LockableProfileField, keyof AgentDraft>;
const PROFILE_FIELDS = Object.keys(DRAFT_FIELDS) as LockableProfileField[];

export const changedDraftFields = (previous: AgentDraft, next: AgentDraft): LockableProfileField[] =>
  PROFILE_FIELDS.filter((field) => previous[DRAFT_FIELDS[field]] !== next[DRAFT_FIELDS[field]]);

const comparable = (name: string): string => name.trim().toLocaleLowerCase();

/** The name, or with the first free number behind it: "Atlas 2". It never grows past what a name may have. */
export const uniqueName = (name: string, takenNames: readonly string[], limit: number = INPUT_LIMITS.agentName): string => {
  const taken = new Set(takenNames.map(comparable));
  if (!taken.has(comparable(name))) return name;
  for (let number = 2; ; number += 1) {
    const ending = ` ${number}`;
    const candidate = cutText(name, limit - ending.length).trimEnd() + ending;
    if (!taken.has(comparable(candidate))) return candidate;
  }
};

/** Takes over a profile that was written for the person, but for what they changed themselves. */
export const draftFromProfile = (
  current: AgentDraft,
  profile: AgentProfileDraft,
  locked: readonly LockableProfileField[],
  takenNames: readonly string[],
): AgentDraft => {
  const kept = Object.fromEntries(locked.map((field) => [DRAFT_FIELDS[field], current[DRAFT_FIELDS[field]]]));
  return {
    name: uniqueName(profile.name, takenNames),
    title: profile.title,
    purpose: profile.description,
    avatarSeed: profile.avatarSeed,
    avatarHue: profile.avatarHue,
    sectionId: profile.sectionId,
    starterPrompts: profile.starterPrompts ?? current.starterPrompts,
    ...kept,
  };
};
