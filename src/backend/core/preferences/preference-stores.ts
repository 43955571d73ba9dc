import {
  type AgentDefaults,
  type BusyMessageMode,
  busyMessageMode,
  DEFAULT_AGENT_DEFAULTS,
  DEFAULT_BUSY_MESSAGE_MODE,
} from '@tevu/contracts/agents';
import { REFUSED, type Rule, record } from '@tevu/contracts/decoder-kit';
import {
  type AgentMemoryLimitPreference,
  agentMemoryLimitPreference,
  type CacheExpiryCompactionPreference,
  cacheExpiryCompactionPreference,
  DEFAULT_AGENT_MEMORY_LIMIT,
  DEFAULT_BEHAVIOR,
  DEFAULT_CACHE_EXPIRY_COMPACTION,
  DEFAULT_MEMORY_REVIEW,
  DEFAULT_NOTIFICATION_PREFERENCE,
  DEFAULT_PROMPT_CACHE_TTL,
  DEFAULT_REMOTE_NETWORK_ROUTE,
  type KeptBehavior,
  type MemoryReviewPreference,
  memoryReviewPreference,
  type NotificationPreference,
  normalizeQuestionAutoPickMinutes,
  type PromptCacheTtl,
  type PromptCacheTtlPreference,
  promptCacheTtlPreference,
  type QuestionAutoPickPreference,
  type RemoteNetworkRoutePreference,
  remoteNetworkRoutePreference,
} from '@tevu/contracts/preferences';
import { DEFAULT_QUESTION_AUTO_PICK } from '@tevu/contracts/prompts';
import { type DynamicRecord, isBoolean, isDynamicRecord } from '@tevu/contracts/runtime-values';
import { DEFAULT_READY_TOOL_SETTINGS, type ReadyToolSettings } from '@tevu/contracts/turn-records';
import { Effect } from 'effect';
import { PreferenceFile, PreferenceStore } from '../preference-file.ts';

const ofVersionOne =
  <Preference>(read: (file: DynamicRecord) => Preference | null) =>
  (value: unknown): Preference | null =>
    isDynamicRecord(value) && value.version === 1 ? read(value) : null;

/** A file of another version, or with a value that is not allowed, holds no settings. */
export const exactly = <Preference>(rule: Rule<Preference>) =>
  ofVersionOne((file) => {
    const preference = rule.read(file);
    return preference === REFUSED ? null : preference;
  });

/** Each switch takes the file's value, or its default when the file holds none. */
const switches = <Switches extends object>(defaults: Switches) =>
  ofVersionOne((file): Switches => {
    const saved = Object.keys(defaults).filter((name) => isBoolean(file[name]));
    return { ...defaults, ...Object.fromEntries(saved.map((name) => [name, file[name]])) };
  });

export const createAgentDefaultsPreferenceStore = (path: string) =>
  new PreferenceStore<AgentDefaults>({
    path,
    name: 'AgentDefaultsPreference',
    defaultValue: DEFAULT_AGENT_DEFAULTS,
    decode: switches(DEFAULT_AGENT_DEFAULTS),
  });

export const createAppBehaviorPreferenceStore = (path: string) =>
  new PreferenceStore<KeptBehavior>({
    path,
    name: 'AppBehaviorPreference',
    defaultValue: DEFAULT_BEHAVIOR,
    decode: switches(DEFAULT_BEHAVIOR),
  });

export const createReadyToolsPreferenceStore = (path: string) =>
  new PreferenceStore<ReadyToolSettings>({
    path,
    name: 'ReadyToolsPreference',
    defaultValue: DEFAULT_READY_TOOL_SETTINGS,
    decode: switches(DEFAULT_READY_TOOL_SETTINGS),
  });

export const createQuestionAutoPickPreferenceStore = (path: string) =>
  new PreferenceStore<QuestionAutoPickPreference>({
    path,
    name: 'QuestionAutoPickPreference',
    defaultValue: DEFAULT_QUESTION_AUTO_PICK,
    decode: ofVersionOne(({ enabled, minutes }) => ({
      enabled: isBoolean(enabled) ? enabled : true,
      minutes: normalizeQuestionAutoPickMinutes(minutes),
    })),
  });

export const createRemoteNetworkRoutePreferenceStore = (path: string) =>
  new PreferenceStore<RemoteNetworkRoutePreference>({
    path,
    name: 'RemoteNetworkRoutePreference',
    defaultValue: { route: DEFAULT_REMOTE_NETWORK_ROUTE },
    decode: exactly(remoteNetworkRoutePreference),
  });

export class AgentMemoryLimitPreferenceStore extends PreferenceStore<AgentMemoryLimitPreference> {
  constructor(path: string) {
    const decode = exactly(agentMemoryLimitPreference);
    super({ path, name: 'AgentMemoryLimitPreference', defaultValue: DEFAULT_AGENT_MEMORY_LIMIT, decode });
  }
}

/** What happens to a message for a busy agent that has no mode of its own. */
export class BusyMessageModePreferenceStore extends PreferenceStore<{ mode: BusyMessageMode }> {
  constructor(path: string) {
    const decode = exactly(record({ mode: busyMessageMode }));
    super({ path, name: 'BusyMessageModePreference', defaultValue: { mode: DEFAULT_BUSY_MESSAGE_MODE }, decode });
  }
}

export class MemoryReviewPreferenceStore extends PreferenceStore<MemoryReviewPreference> {
  constructor(path: string) {
    super({ path, name: 'MemoryReviewPreference', defaultValue: DEFAULT_MEMORY_REVIEW, decode: exactly(memoryReviewPreference) });
  }
}

export class CacheExpiryCompactionPreferenceStore extends PreferenceFile<CacheExpiryCompactionPreference> {
  constructor(path: string) {
    const decode = exactly(cacheExpiryCompactionPreference);
    super({ path, name: 'CacheExpiryCompactionPreference', defaultValue: DEFAULT_CACHE_EXPIRY_COMPACTION, decode });
  }

  set(compactBeforeCacheExpiry: boolean) {
    return this.update(() => ({ compactBeforeCacheExpiry }));
  }
}

export class PromptCacheTtlPreferenceStore extends PreferenceFile<PromptCacheTtlPreference> {
  constructor(path: string) {
    const decode = exactly(promptCacheTtlPreference);
    super({ path, name: 'PromptCacheTtlPreference', defaultValue: DEFAULT_PROMPT_CACHE_TTL, decode });
  }

  set(ttl: PromptCacheTtl) {
    return this.update(() => ({ ttl }));
  }
}

interface StoredNotifications extends NotificationPreference {
  /** Whether the system was already asked to allow notifications. */
  readonly permissionRequested: boolean;
}

export class NotificationPreferenceStore {
  readonly #file: PreferenceFile<StoredNotifications>;

  constructor(path: string) {
    this.#file = new PreferenceFile({
      path,
      name: 'NotificationPreference',
      defaultValue: { ...DEFAULT_NOTIFICATION_PREFERENCE, permissionRequested: false },
      decode: ofVersionOne(({ desktopNotifications, messagePreview, permissionRequested }) =>
        isBoolean(desktopNotifications)
          ? { desktopNotifications, messagePreview: messagePreview !== false, permissionRequested: permissionRequested === true }
          : null,
      ),
    });
  }

  load() {
    return this.#file.load();
  }

  get(): NotificationPreference {
    const { desktopNotifications, messagePreview } = this.#file.get();
    return { desktopNotifications, messagePreview };
  }

  set({ desktopNotifications, messagePreview }: NotificationPreference) {
    const change = this.#file.update((current) => ({ ...current, desktopNotifications, messagePreview }));
    return Effect.map(change, () => this.get());
  }

  permissionRequested(): boolean {
    return this.#file.get().permissionRequested;
  }

  markPermissionRequested() {
    return Effect.asVoid(this.#file.update((current) => ({ ...current, permissionRequested: true })));
  }
}
