/** Settings of the whole application: what each may hold, for the settings files, the pages and the team alike. */
import {
  boolean,
  type Decoder,
  fieldDecoder,
  nullable,
  oneOf,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
} from './decoder-kit.ts';
import { DEFAULT_QUESTION_AUTO_PICK, isQuestionAutoPickMinutes, QUESTION_AUTO_PICK_MINUTES } from './prompts.ts';

/** Percentages of the interface, smallest first. */
export const APP_INTERFACE_SIZES = [80, 90, 100, 110, 125, 150, 175, 200] as const;
export type AppInterfaceSize = (typeof APP_INTERFACE_SIZES)[number];
const interfaceSize = record({ percent: oneOf(APP_INTERFACE_SIZES) });
export interface AppInterfaceSizePreference extends TypeOf<typeof interfaceSize> {}
export const appInterfaceSizePreference: Rule<AppInterfaceSizePreference> = interfaceSize;
export const DEFAULT_APP_INTERFACE_SIZE: AppInterfaceSize = 100;

/** How many memories an agent keeps at most. */
export const AGENT_MEMORY_LIMITS = [64, 128, 256, 512] as const;
const memoryLimit = record({ limit: oneOf(AGENT_MEMORY_LIMITS) });
export interface AgentMemoryLimitPreference extends TypeOf<typeof memoryLimit> {}
export const agentMemoryLimitPreference: Rule<AgentMemoryLimitPreference> = memoryLimit;
export const DEFAULT_AGENT_MEMORY_LIMIT: AgentMemoryLimitPreference = { limit: 256 };

/** After how many turns an agent's memories are reviewed; 0 never does. */
export const MEMORY_REVIEW_INTERVALS = [0, 10, 20, 50] as const;
export const isMemoryReviewInterval: Predicate<(typeof MEMORY_REVIEW_INTERVALS)[number]> = oneOf(MEMORY_REVIEW_INTERVALS).is;
const memoryReview = record({ interval: oneOf(MEMORY_REVIEW_INTERVALS) });
export interface MemoryReviewPreference extends TypeOf<typeof memoryReview> {}
export const memoryReviewPreference: Rule<MemoryReviewPreference> = memoryReview;
export const DEFAULT_MEMORY_REVIEW: MemoryReviewPreference = { interval: 20 };

/** Whether an idle conversation is compacted before its prompt cache expires. */
const cacheExpiryCompaction = record({ compactBeforeCacheExpiry: boolean });
export interface CacheExpiryCompactionPreference extends TypeOf<typeof cacheExpiryCompaction> {}
export const cacheExpiryCompactionPreference: Rule<CacheExpiryCompactionPreference> = cacheExpiryCompaction;
export const DEFAULT_CACHE_EXPIRY_COMPACTION: CacheExpiryCompactionPreference = { compactBeforeCacheExpiry: false };

/** How long Claude agents ask for their prompts to stay cached; five minutes is the provider's own choice. */
export const PROMPT_CACHE_TTLS = ['5m', '1h'] as const;
export type PromptCacheTtl = (typeof PROMPT_CACHE_TTLS)[number];
export const isPromptCacheTtl: Predicate<PromptCacheTtl> = oneOf(PROMPT_CACHE_TTLS).is;
const promptCacheTtl = record({ ttl: oneOf(PROMPT_CACHE_TTLS) });
export interface PromptCacheTtlPreference extends TypeOf<typeof promptCacheTtl> {}
export const promptCacheTtlPreference: Rule<PromptCacheTtlPreference> = promptCacheTtl;
export const DEFAULT_PROMPT_CACHE_TTL: PromptCacheTtlPreference = { ttl: '5m' };

/** How this computer is reached from other networks; `private` uses no relay servers. */
export const REMOTE_NETWORK_ROUTES = ['auto', 'private'] as const;
export type RemoteNetworkRoute = (typeof REMOTE_NETWORK_ROUTES)[number];
const networkRoute = record({ route: oneOf(REMOTE_NETWORK_ROUTES) });
export interface RemoteNetworkRoutePreference extends TypeOf<typeof networkRoute> {}
export const remoteNetworkRoutePreference: Rule<RemoteNetworkRoutePreference> = networkRoute;
export const DEFAULT_REMOTE_NETWORK_ROUTE: RemoteNetworkRoute = 'auto';

const notifications = record({ desktopNotifications: boolean, messagePreview: boolean });
export interface NotificationPreference extends TypeOf<typeof notifications> {}
const doNotDisturb = record({ active: boolean, /** The system let the application see. */ readable: boolean });
/** Whether the system holds notifications back now. */
export interface DoNotDisturb extends TypeOf<typeof doNotDisturb> {}
export const decodeDoNotDisturb: Decoder<DoNotDisturb> = fieldDecoder<DoNotDisturb>(
  doNotDisturb,
  'Invalid do-not-disturb state.',
);
export const notificationPreference: Rule<NotificationPreference> = notifications;
export const DEFAULT_NOTIFICATION_PREFERENCE: NotificationPreference = { desktopNotifications: true, messagePreview: true };

export type QuestionAutoPickMinutes = (typeof QUESTION_AUTO_PICK_MINUTES)[number];
const questionAutoPick = record({ enabled: boolean, minutes: oneOf(QUESTION_AUTO_PICK_MINUTES) });
/** Whether, and after how long, the application answers a question that nobody answered. */
export interface QuestionAutoPickPreference extends TypeOf<typeof questionAutoPick> {}
export const questionAutoPickPreference: Rule<QuestionAutoPickPreference> = questionAutoPick;
export const normalizeQuestionAutoPickMinutes = (minutes: unknown): QuestionAutoPickMinutes =>
  isQuestionAutoPickMinutes(minutes) ? minutes : DEFAULT_QUESTION_AUTO_PICK.minutes;

const behavior = record({
  launchAtLogin: nullable(boolean),
  /** When the last window closes. */
  keepRunningInBackground: nullable(boolean),
  /** While agents work. */
  keepAwake: nullable(boolean),
  keepAwakeOnBattery: nullable(boolean),
});
/** How the application behaves on this computer; null is what the computer does not offer. */
export interface AppBehaviorPreference extends TypeOf<typeof behavior> {}
/** What is kept of it; whether the application opens at login is the system's own record. */
export interface KeptBehavior {
  readonly keepRunningInBackground: boolean;
  readonly keepAwake: boolean;
  readonly keepAwakeOnBattery: boolean;
}
export const DEFAULT_BEHAVIOR: KeptBehavior = { keepRunningInBackground: true, keepAwake: true, keepAwakeOnBattery: false };
export const decodeAppBehaviorPreference: Decoder<AppBehaviorPreference> = fieldDecoder<AppBehaviorPreference>(
  behavior,
  'Invalid app behavior preference.',
);
