/** Which requests of agents the application allows by itself. Whatever cannot be read asks the person. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import {
  type ApprovalAutomationPreference,
  type ApprovalMode,
  agentApprovalMode,
  DEFAULT_APPROVAL_AUTOMATION_PREFERENCE,
  isApprovalAutomationPreference,
  isLegacyApprovalAutomationPreference,
  type LegacyApprovalAutomationPreference,
} from '@tevu/contracts/ipc-approvals';
import { isBoolean, isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import { PreferenceFile, type PreferenceFileFailure } from '../preference-file.ts';

const VERSION = 4;
const EVERYTHING: LegacyApprovalAutomationPreference = { defaultAutoApprove: true, autoApproveOverrides: {} };

/** What older versions saved: one switch for everybody, and one for each agent. */
const legacyPreference = (file: unknown): LegacyApprovalAutomationPreference | null => {
  if (!isDynamicRecord(file)) return null;
  const { version, turbo, autoApproveAgentIds: approved } = file;
  if (version === 3) return isLegacyApprovalAutomationPreference(file) ? file : null;
  if (!isBoolean(turbo)) return null;
  if (version === 2 && isLegacyApprovalAutomationPreference(file)) return turbo ? EVERYTHING : file;
  if (version !== 1 || !Array.isArray(approved) || approved.length > INPUT_LIMITS.agents || !approved.every(isString))
    return null;
  return turbo
    ? EVERYTHING
    : { defaultAutoApprove: false, autoApproveOverrides: Object.fromEntries(approved.map((id) => [id, true])) };
};

/** Agents keep what they had; those made later begin by asking. */
const fromLegacy = (legacy: LegacyApprovalAutomationPreference, agentIds: readonly string[]): ApprovalAutomationPreference => {
  const level = (agentId: string): ApprovalMode =>
    (ownValue(legacy.autoApproveOverrides, agentId) ?? legacy.defaultAutoApprove) ? 'full' : 'ask';
  return {
    defaultApprovalMode: 'ask',
    approvalModeOverrides: Object.fromEntries(agentIds.map((agentId) => [agentId, level(agentId)])),
  };
};

export interface ApprovalAutomationOptions {
  readonly path: string;
  /** The agents that exist now. */
  readonly agentIds: () => readonly string[];
}

export class ApprovalAutomationStore {
  readonly #agentIds: () => readonly string[];
  readonly #file: PreferenceFile<ApprovalAutomationPreference>;
  #fromOlderVersion = false;

  constructor({ path, agentIds }: ApprovalAutomationOptions) {
    this.#agentIds = agentIds;
    this.#file = new PreferenceFile({
      path,
      name: 'ApprovalAutomationPreference',
      version: VERSION,
      defaultValue: DEFAULT_APPROVAL_AUTOMATION_PREFERENCE,
      decode: (file) => this.#decode(file),
    });
  }

  #decode(file: unknown): ApprovalAutomationPreference | null {
    if (isDynamicRecord(file) && file.version === VERSION && isApprovalAutomationPreference(file)) {
      const { defaultApprovalMode, approvalModeOverrides } = file;
      return { defaultApprovalMode, approvalModeOverrides };
    }
    const legacy = legacyPreference(file);
    this.#fromOlderVersion = legacy !== null;
    return legacy && fromLegacy(legacy, this.#agentIds());
  }

  /** Once the agents are known, since an older file is carried over for those that exist. */
  load(): Effect.Effect<void, PreferenceFileFailure> {
    const rewrite = Effect.suspend(() =>
      this.#fromOlderVersion ? Effect.asVoid(this.#file.update((current) => ({ ...current }))) : Effect.void,
    );
    return Effect.andThen(this.#file.load(), rewrite);
  }

  current(): ApprovalAutomationPreference {
    return this.#file.get();
  }

  approvalMode(agentId: string): ApprovalMode {
    return agentApprovalMode(this.current(), agentId);
  }

  /** Sets the level of one agent; without an agent, that of all who have none of their own. */
  set({ agentId, approvalMode }: { readonly agentId: string | null; readonly approvalMode: ApprovalMode }) {
    return this.#file.update((current) => {
      if (agentId === null) return { ...current, defaultApprovalMode: approvalMode };
      // Levels of deleted agents go, or one day the file would hold more than it may.
      const existing = new Set(this.#agentIds());
      const kept = Object.entries(current.approvalModeOverrides).filter(([id]) => existing.has(id));
      return { ...current, approvalModeOverrides: Object.fromEntries([...kept, [agentId, approvalMode]]) };
    });
  }

  /** The agent is deleted. */
  forget(agentId: string): Effect.Effect<unknown, PreferenceFileFailure> {
    if (!Object.hasOwn(this.current().approvalModeOverrides, agentId)) return Effect.void;
    return this.#file.update((current) => {
      const { [agentId]: _, ...approvalModeOverrides } = current.approvalModeOverrides;
      return { ...current, approvalModeOverrides };
    });
  }

  subscribe(listener: (preference: ApprovalAutomationPreference) => void): () => void {
    return this.#file.subscribe(listener);
  }
}
