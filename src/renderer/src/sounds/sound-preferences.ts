/** Which events of agents and friends are heard, and how loud: one choice for all windows of this computer. */
import { isBoolean, isDynamicRecord, isNumber } from '@tevu/contracts/runtime-values';
import { SOUND_IDS, type SoundId } from './sound-recipes.ts';

/**
 * decodeSoundPreferences walks this list, so a saved event that is not in it is dropped, and one
 * that is new here starts with its default.
 */
export const SOUND_EVENTS = ['typing', 'message', 'notification', 'taskDone', 'error', 'approval'] as const;
export type SoundEvent = (typeof SOUND_EVENTS)[number];
export interface SoundChoice {
  readonly enabled: boolean;
  readonly sound: SoundId;
}
export interface SoundPreferences {
  readonly enabled: boolean;
  readonly volume: number;
  readonly events: Readonly<Record<SoundEvent, SoundChoice>>;
}

const KEY = 'tevu:sounds';
/** Older builds knew one switch, for the sound of a finished answer. */
const LEGACY_COMPLETION_KEY = 'tevu:completion-sound';
const MAX_VOLUME = 1;

/**
 * A function, so that callers get a fresh object and cannot alter the defaults of one another.
 */
const defaults = (): SoundPreferences => ({
  enabled: true,
  volume: 0.5,
  events: {
    typing: { enabled: false, sound: 'tick' },
    message: { enabled: true, sound: 'drop' },
    notification: { enabled: true, sound: 'bell' },
    taskDone: { enabled: true, sound: 'chord' },
    error: { enabled: true, sound: 'fall' },
    approval: { enabled: true, sound: 'question' },
  },
});

/** What is missing or wrong is as it was at first, field by field. */
export const decodeSoundPreferences = (value: unknown): SoundPreferences => {
  const initial = defaults();
  if (!isDynamicRecord(value)) return initial;
  const saved = isDynamicRecord(value.events) ? value.events : {};
  const choice = (event: SoundEvent): SoundChoice => {
    // An event that is missing or no record gives two undefined fields, and both fall back below.
    const { enabled, sound } = isDynamicRecord(saved[event]) ? saved[event] : {};
    const known = SOUND_IDS.find((id) => id === sound);
    const { [event]: first } = initial.events;
    // The two fields are judged apart: an enabled 'typing' with an unknown sound stays enabled and
    // gets 'tick'.
    return { enabled: isBoolean(enabled) ? enabled : first.enabled, sound: known ?? first.sound };
  };
  return {
    enabled: isBoolean(value.enabled) ? value.enabled : initial.enabled,
    volume: isNumber(value.volume) ? Math.min(MAX_VOLUME, Math.max(0, value.volume)) : initial.volume,
    events: Object.fromEntries(SOUND_EVENTS.map((event) => [event, choice(event)])) as SoundPreferences['events'],
  };
};

/**
 * The old switch counts only while nothing is stored under KEY. Damaged JSON lands in the catch
 * and gives plain defaults, without a look at the old switch.
 */
export const readSoundPreferences = (storage: Storage = localStorage): SoundPreferences => {
  try {
    const saved = storage.getItem(KEY);
    if (saved !== null) return decodeSoundPreferences(JSON.parse(saved));
    const initial = defaults();
    // Only the exact text 'false' turns the finished answer off; a missing key leaves it on.
    if (storage.getItem(LEGACY_COMPLETION_KEY) !== 'false') return initial;
    return { ...initial, events: { ...initial.events, taskDone: { ...initial.events.taskDone, enabled: false } } };
  } catch {
    return defaults();
  }
};

/**
 * Kept between calls, as the preferences are asked for at each sound. Null makes the next call
 * read the storage again.
 */
let current: SoundPreferences | null = null;
const listeners = new Set<() => void>();
export const soundPreferences = (): SoundPreferences => {
  current ??= readSoundPreferences();
  return current;
};
/** Runs after every change, whichever window made it. */
export const onSoundPreferencesChange = (listener: () => void): (() => void) => {
  // A set holds a function once: adding the same listener twice still means one call, and one
  // removal ends it.
  listeners.add(listener);
  return () => listeners.delete(listener);
};
const tell = (): void => {
  // A copy, so that a listener which adds or removes others does not change the round under way.
  for (const listener of [...listeners]) listener();
};

/**
 * `current` is replaced before the listeners run, so they already read the new choice, even when
 * the storage refuses it. This window gets no storage event for its own write, hence the call of
 * tell.
 */
const change = (next: SoundPreferences): void => {
  current = next;
  try {
    localStorage.setItem(KEY, JSON.stringify(next));
  } catch {
    // The choice holds in this window.
  }
  tell();
};
export const setSoundMaster = (enabled: boolean): void => change({ ...soundPreferences(), enabled });
/**
 * Decoding again keeps the volume within 0 and 1: 1.4 becomes 1, and -0.2 becomes 0.
 */
export const setSoundVolume = (volume: number): void => change(decodeSoundPreferences({ ...soundPreferences(), volume }));
export const setSoundEvent = (event: SoundEvent, choice: Partial<SoundChoice>): void => {
  const now = soundPreferences();
  // A partial choice changes only what it names: { enabled: false } keeps the event's sound.
  change({ ...now, events: { ...now.events, [event]: { ...now.events[event], ...choice } } });
};

/** Takes up what other windows choose. */
export const followSoundPreferences = (): (() => void) => {
  const follow = ({ key }: StorageEvent): void => {
    // Without a key: the whole storage was cleared.
    if (key !== null && key !== KEY) return;
    // Emptied before tell, or the listeners would be handed the old choice again.
    current = null;
    tell();
  };
  addEventListener('storage', follow);
  return () => removeEventListener('storage', follow);
};
