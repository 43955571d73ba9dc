/** The sounds of what happens with agents and friends, and the rules that keep a stream of events from becoming noise. */
import { type SoundEvent, type SoundPreferences, soundPreferences } from './sound-preferences.ts';
import { type SoundId, tonesAtVolume } from './sound-recipes.ts';
import { type PlayingSound, playTones, soundLength, type Tone } from './tones.ts';

/** Between two beginnings of the same event. */
const GAP_MS = 400;
const TYPING_GAP_MS = 120;
const DO_NOT_DISTURB_MS = 10_000;

export interface SoundPlayerOptions {
  readonly preferences: () => SoundPreferences;
  readonly now: () => number;
  /** Whether the computer is to be quiet. */
  readonly doNotDisturb: () => Promise<boolean>;
  readonly play: (tones: readonly Tone[]) => PlayingSound | undefined;
}
export interface SoundPlayer {
  /** Whether the event was heard. */
  readonly play: (event: SoundEvent) => Promise<boolean>;
  /** Plays a sound that a person tries out, whatever the rules say. */
  readonly preview: (sound: SoundId) => void;
}

export const createSoundPlayer = ({ preferences, now, doNotDisturb, play }: SoundPlayerOptions): SoundPlayer => {
  const lastStarts = new Map<SoundEvent, number>();
  let busyUntil = 0;
  let previewed: PlayingSound | undefined;
  let quiet: { readonly at: number; readonly answer: Promise<boolean> } | null = null;
  const isQuiet = (): Promise<boolean> => {
    if (!quiet || now() - quiet.at >= DO_NOT_DISTURB_MS) quiet = { at: now(), answer: doNotDisturb().catch(() => false) };
    return quiet.answer;
  };
  const mayStart = (event: SoundEvent, at: number): boolean => {
    const since = at - (lastStarts.get(event) ?? Number.NEGATIVE_INFINITY);
    return event === 'typing' ? at >= busyUntil && since >= TYPING_GAP_MS : since >= GAP_MS;
  };
  return {
    play: async (event) => {
      const { enabled, volume, events } = preferences();
      const choice = events[event];
      const at = now();
      if (!enabled || !choice.enabled || volume <= 0 || !mayStart(event, at)) return false;
      // Before the first wait: of two requests in one moment, one is heard.
      lastStarts.set(event, at);
      if (await isQuiet()) return false;
      const tones = tonesAtVolume(choice.sound, volume);
      busyUntil = Math.max(busyUntil, now() + soundLength(tones) * 1000);
      return play(tones) !== undefined;
    },
    preview: (sound) => {
      previewed?.stop();
      previewed = play(tonesAtVolume(sound, preferences().volume));
    },
  };
};

const player = createSoundPlayer({
  preferences: soundPreferences,
  now: () => performance.now(),
  // Nothing tells yet whether the computer is to be quiet.
  doNotDisturb: async () => false,
  play: playTones,
});
export const playEventSound = (event: SoundEvent): void => {
  player.play(event).catch(() => {});
};
export const previewSound = player.preview;
