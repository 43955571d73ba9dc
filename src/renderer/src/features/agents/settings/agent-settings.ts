/*
 * Gathers what a person can change about an agent into one object of settings, each with its
 * stored value and its own way to save. Most go through `update`, which sends just the changed
 * fields to `updateAgent`; the permissions and the task limit have routes of their own. Every save
 * first clears `failure`, and a refused one fills it again through `onFailure`. The object must be
 * created under a Solid owner, because its cleanup saves what is still unsaved when the panel
 * goes. Pages reach it through the context at the end.
 */
import type { AgentUpdateRequest } from '@tevu/contracts/agent-requests';
import {
  type AgentAccess,
  type AgentBackupModels,
  type AgentModelChoice,
  type AvatarHue,
  type BusyMessageMode,
  isProviderId,
  type ReasoningEffort,
} from '@tevu/contracts/agents';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { useText } from '@tevu/ui/text.tsx';
import { type Accessor, createContext, createSignal, onCleanup, useContext } from 'solid-js';
import { agentsPort } from '../../../ports.ts';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';
import { useAgentChatView } from '../../conversation/timeline/chat-view.ts';
import { useAgents } from '../../workspace/agents-context.tsx';
import { instructionsTooLong } from '../instructions-limit.tsx';
import { createSetting, createTextSetting, type Setting, type TextSetting } from './setting.ts';

/** How long a person pauses before the instructions are saved. */
const PAUSE_MS = 1000;

/**
 * The provider may be any string here, since an agent can run on one that `isProviderId` does not
 * accept. Such a provider is shown but left out of the request when the runtime is saved, while
 * model, effort and account are still sent.
 */
export interface AgentRuntimeChoice extends Omit<AgentModelChoice, 'provider'> {
  readonly provider: string;
  readonly reasoningEffort: ReasoningEffort;
}
export type AgentSettingsPage = 'backup-models' | 'permissions' | 'advanced';
type Changes = Omit<AgentUpdateRequest, 'agentId'>;

export interface AgentSettings {
  readonly agent: AgentProfile;
  /** Null: the first page. */
  readonly page: Accessor<AgentSettingsPage | null>;
  readonly openPage: (page: AgentSettingsPage | null) => void;
  /** What could not be saved last. */
  readonly failure: Accessor<{ readonly message: string; readonly reference: string | null } | null>;
  readonly tellFailure: (reason: unknown) => void;
  readonly name: TextSetting;
  readonly title: TextSetting;
  readonly instructions: TextSetting;
  readonly avatarSeed: Setting<string>;
  readonly avatarHue: Setting<AvatarHue | null>;
  readonly runtime: Setting<AgentRuntimeChoice>;
  /** Null: the agent asks, and has none to propose. */
  readonly backupModels: Setting<AgentBackupModels | null>;
  readonly notifications: Setting<boolean>;
  /** Undefined until the host has told them. */
  readonly approvalMode: Setting<ApprovalMode | undefined>;
  readonly access: Setting<AgentAccess | undefined>;
  /** Null: as in the application. */
  readonly busyMessageMode: Setting<BusyMessageMode | null>;
  /** How many threads beside its chat work at once. Null: as many as the application lets. */
  readonly taskLimit: Setting<number | null>;
  readonly allowNewChat: Setting<boolean | null>;
  readonly quickAcknowledgement: Setting<boolean | null>;
}

/** Everything about the agent of a chat that a person can change. Each change is saved by itself. */
export const createAgentSettings = (): AgentSettings => {
  const { errorDetails, t } = useText();
  const { updateAgent } = useAgents();
  const { agent, permissions, target } = useAgentChatView();
  const [page, openPage] = createSignal<AgentSettingsPage | null>(null);
  // The type is drawn from what the `failure` accessor returns, so its shape is written once, in
  // the interface.
  const [failure, setFailure] = createSignal<AgentSettings['failure'] extends Accessor<infer Failure> ? Failure : never>(null);

  const onFailure = (reason: unknown): void => void setFailure(errorDetails(reason, t('agentSettings.saveFailed')));
  // An earlier message goes as soon as the next save starts, not when it succeeds. The promise is
  // handed back so that a rejection reaches the setting that asked, and through it `onFailure`.
  const update = (changes: Changes): Promise<void> => {
    setFailure(null);
    return updateAgent(agent.id, changes);
  };
  // `stored` is a function and not a value: the agent's field is read anew each time, so a change
  // made elsewhere can show. `changesOf` wraps the value under its field name, as in `true` to `{
  // notifications: true }`.
  const setting = <Value>(stored: Accessor<Value>, changesOf: (value: Value) => Changes): Setting<Value> =>
    createSetting({ stored, save: (value) => update(changesOf(value)), onFailure });
  const text = (key: 'name' | 'title' | 'description', prepare: (words: string) => string | null): TextSetting =>
    createTextSetting({ stored: () => agent[key], save: (value) => update({ [key]: value }), prepare, onFailure });

  // "  Ada " is saved as "Ada", and a name of blanks only gives null in place of words to save.
  // The title below may become empty, so it has no such null.
  const name = text('name', (words) => words.trim() || null);
  const title = text('title', (words) => words.trim());
  // Instructions are kept as typed, with their blanks and line ends; only a text over the limit
  // gives null.
  const description = text('description', (words) => (instructionsTooLong(words) ? null : words));
  // The timer of the instructions. It is undefined until something is typed, which `clearTimeout`
  // accepts.
  let pause: number | undefined;
  // The pane closes, or another chat takes its place: nothing that was typed gets lost.
  onCleanup(() => {
    // Cleared first, so that the instructions are saved by the loop below and not once more after
    // the pane has gone. Name and title are in the loop because a field that is removed need not
    // have told of a blur.
    clearTimeout(pause);
    for (const words of [name, title, description]) words.save();
  });

  return {
    agent,
    page,
    openPage: (next) => void openPage(next),
    failure,
    tellFailure: onFailure,
    name,
    title,
    instructions: {
      ...description,
      // Replaces the `type` spread in from `description`, whose `text` and `save` stay as they
      // are. Each key starts the wait afresh: keys at 0, 400 and 900 ms lead to one save at 1900
      // ms. A save on blur does not stop the timer, so `save` may be called again.
      type: (words) => {
        description.type(words);
        clearTimeout(pause);
        pause = window.setTimeout(description.save, PAUSE_MS);
      },
    },
    avatarSeed: setting(
      () => agent.avatarSeed,
      (avatarSeed) => ({ avatarSeed }),
    ),
    avatarHue: setting(
      () => agent.avatarHue,
      (avatarHue) => ({ avatarHue }),
    ),
    runtime: setting<AgentRuntimeChoice>(
      () => {
        // A choice that waits for the end of the turn counts already.
        const { provider, model, providerAccountId, reasoningEffort } = agent.pendingRuntime ?? agent;
        // Without an account the key is left out instead of holding undefined. On saving, the
        // missing key becomes null, so the request names the account in either case and an old one
        // is not kept by silence.
        return { provider, model, reasoningEffort, ...(providerAccountId !== undefined && { providerAccountId }) };
      },
      ({ provider, model, reasoningEffort, providerAccountId }) => ({
        ...(isProviderId(provider) && { provider }),
        model,
        reasoningEffort,
        providerAccountId: providerAccountId ?? null,
      }),
    ),
    backupModels: setting(
      () => agent.backupModels ?? null,
      (backupModels) => ({ backupModels }),
    ),
    notifications: setting(
      () => agent.notifications,
      (notifications) => ({ notifications }),
    ),
    approvalMode: createSetting({
      stored: permissions.approvalMode,
      // Undefined means that the host has not told the mode yet, so it is never sent. This path
      // does not pass through `update` and has to clear the last failure itself.
      save: async (approvalMode) => {
        setFailure(null);
        if (approvalMode !== undefined) await permissions.update({ approvalMode });
      },
      onFailure,
    }),
    access: createSetting({
      stored: permissions.access,
      save: async (access) => {
        setFailure(null);
        if (access !== undefined) await permissions.update({ access });
      },
      onFailure,
    }),
    busyMessageMode: setting(
      () => agent.busyMessageMode ?? null,
      (busyMessageMode) => ({ busyMessageMode }),
    ),
    taskLimit: createSetting({
      // The answer of the save below is not used: the stored limit is read from the agent, where
      // an absent one counts as null.
      stored: () => agent.taskLimit ?? null,
      save: async (taskLimit) => {
        setFailure(null);
        // Goes to the server of the chat by a request of its own, not as one of the `Changes`.
        await agentsPort().agent.updateAgentTaskLimit({ agentId: agent.id, taskLimit }, target.serverId);
      },
      onFailure,
    }),
    allowNewChat: setting(
      () => agent.allowNewChat ?? null,
      (allowNewChat) => ({ allowNewChat }),
    ),
    quickAcknowledgement: setting(
      () => agent.quickAcknowledgement ?? null,
      (quickAcknowledgement) => ({ quickAcknowledgement }),
    ),
  };
};

const AgentSettingsContext = createContext<AgentSettings>();
export const AgentSettingsProvider = AgentSettingsContext.Provider;
/**
 * The context has no default, so outside the provider it yields undefined. Throwing here tells of
 * the misplaced row at once, and callers need not check for a missing object.
 */
export const useAgentSettings = (): AgentSettings => {
  const settings = useContext(AgentSettingsContext);
  if (!settings) throw new Error('A setting of an agent is drawn outside its panel.');
  return settings;
};
