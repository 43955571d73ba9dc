/** Skills: instructions and files that agents load for a kind of task. */
import {
  anyText,
  boolean,
  type Decoder,
  decoder,
  filled,
  listing,
  number,
  oneOf,
  type Predicate,
  type Rule,
  record,
  spare,
  type TypeOf,
  visible,
} from './decoder-kit.ts';

/** The groups of the skill catalogue; a skill of this computer's own library is in "other". */
export const SKILL_CATEGORIES = [
  'coding',
  'data',
  'design',
  'documents',
  'productivity',
  'research',
  'writing',
  'other',
] as const;
export type SkillCategory = (typeof SKILL_CATEGORIES)[number];
export const isSkillCategory: Predicate<SkillCategory> = oneOf(SKILL_CATEGORIES).is;

/** Where a skill lies, or why it cannot be used. */
const note = filled(500);
export const isSkillNote: Predicate<string> = note.is;
const description = visible(1024);
export const optionalSkillDescription = (value: unknown): string | undefined => (description.is(value) ? value : undefined);

export const INSTALLED_SKILL_STATES = ['installed', 'update-available', 'modified', 'needs-repair'] as const;
export const INSTALLED_SKILL_ORIGINS = ['marketplace', 'local', 'workspace', 'managed'] as const;
const installed = record({
  skillId: anyText,
  slug: anyText,
  name: anyText,
  installedVersion: number,
  availableVersion: number,
  state: oneOf(INSTALLED_SKILL_STATES),
  /** Absent means enabled. */
  enabled: spare(boolean, 'skill switch'),
  origin: spare(oneOf(INSTALLED_SKILL_ORIGINS), 'skill origin'),
  description: spare(description, 'skill description'),
  location: spare(note, 'skill location'),
  problem: spare(note, 'skill problem'),
});
/** A skill in the workspace of one agent. */
export interface InstalledSkill extends TypeOf<typeof installed> {}
export const installedSkill: Rule<InstalledSkill> = installed;
export const decodeInstalledSkills: Decoder<InstalledSkill[]> = decoder(
  listing(installedSkill, 'installed skill'),
  'Invalid installed skill list.',
);
