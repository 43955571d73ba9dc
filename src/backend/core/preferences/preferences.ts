import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Effect } from 'effect';
import { createTevuLogger } from '../logger.ts';
import type { PreferenceFileFailure } from '../preference-file.ts';
import { AppearanceService } from './appearance-service.ts';
import { ApprovalAutomationStore } from './approval-automation.ts';
import { InterfaceSizeService } from './interface-size-service.ts';
import { LanguageService } from './language-service.ts';
import {
  AgentMemoryLimitPreferenceStore,
  BusyMessageModePreferenceStore,
  CacheExpiryCompactionPreferenceStore,
  createAgentDefaultsPreferenceStore,
  createAppBehaviorPreferenceStore,
  createQuestionAutoPickPreferenceStore,
  createReadyToolsPreferenceStore,
  createRemoteNetworkRoutePreferenceStore,
  MemoryReviewPreferenceStore,
  NotificationPreferenceStore,
  PromptCacheTtlPreferenceStore,
} from './preference-stores.ts';

const logger = createTevuLogger('preferences');

export interface PreferencesOptions {
  /** The application's data folder. */
  readonly userDataPath: string;
  readonly systemLocale: string;
  readonly supportsTransparentWindow: boolean;
  readonly agentIds: () => readonly string[];
}

/** Every setting of the application, each in a file of its own. */
export const createPreferences = ({ userDataPath, systemLocale, supportsTransparentWindow, agentIds }: PreferencesOptions) => {
  const folder = join(userDataPath, 'preferences');
  const file = (name: string): string => join(folder, `${name}.json`);
  const appearance = new AppearanceService({ path: file('appearance'), supportsTransparentWindow });
  const interfaceSize = new InterfaceSizeService({ path: file('interface-size') });
  const language = new LanguageService({ path: file('language'), systemLocale });
  const approvalAutomation = new ApprovalAutomationStore({ path: file('approval-automation'), agentIds });
  const stores = {
    agentDefaults: createAgentDefaultsPreferenceStore(file('agent-defaults')),
    appBehavior: createAppBehaviorPreferenceStore(file('app-behavior')),
    agentMemoryLimit: new AgentMemoryLimitPreferenceStore(file('agent-memory-limit')),
    busyMessageMode: new BusyMessageModePreferenceStore(file('busy-message-mode')),
    cacheExpiryCompaction: new CacheExpiryCompactionPreferenceStore(file('cache-expiry-compaction')),
    memoryReview: new MemoryReviewPreferenceStore(file('memory-review')),
    notifications: new NotificationPreferenceStore(file('notifications')),
    promptCacheTtl: new PromptCacheTtlPreferenceStore(file('prompt-cache-ttl')),
    questionAutoPick: createQuestionAutoPickPreferenceStore(file('question-auto-pick')),
    readyTools: createReadyToolsPreferenceStore(file('ready-tools')),
    remoteNetworkRoute: createRemoteNetworkRoutePreferenceStore(file('remote-network-route')),
  };

  /** A file that cannot be read costs its own setting, never the start. */
  const loadAll = (loads: readonly Effect.Effect<unknown, PreferenceFileFailure>[]): Effect.Effect<void> =>
    Effect.forEach(
      loads,
      Effect.catch(({ cause }) =>
        Effect.sync(() => logger.error('A settings file could not be read; its defaults apply.', cause)),
      ),
      { concurrency: 'unbounded', discard: true },
    );

  return {
    appearance,
    interfaceSize,
    language,
    approvalAutomation,
    ...stores,
    /** Before the first window opens. */
    load: Effect.andThen(
      Effect.ignore(Effect.tryPromise(() => mkdir(folder, { recursive: true, mode: 0o700 }))),
      loadAll([appearance, interfaceSize, language, ...Object.values(stores)].map((store) => store.load())),
    ),
    /** Once the agents are known, and before the first of them runs. */
    loadApprovals: loadAll([approvalAutomation.load()]),
  };
};
export type Preferences = ReturnType<typeof createPreferences>;
