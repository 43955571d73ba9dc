/** What each sound is made of. */
import type { Tone } from './tones.ts';

/** A note of a quiet bell: the tone and its softer octave. */
const note = (at: number, frequency: number, duration: number, volume = 0.5): Tone[] => [
  { at, type: 'sine', frequency, duration, volume },
  { at, type: 'sine', frequency: frequency * 2, duration: duration * 0.6, volume: volume * 0.2 },
];
const SOUNDS = {
  tick: [{ at: 0, type: 'triangle', frequency: 1900, endFrequency: 1300, duration: 0.022, volume: 0.12 }],
  drop: [{ at: 0, type: 'sine', frequency: 520, endFrequency: 1040, duration: 0.14, volume: 0.5 }],
  bell: note(0, 880, 0.4),
  chord: [...note(0, 523.25, 0.3, 0.35), ...note(0.09, 659.25, 0.3, 0.35), ...note(0.18, 783.99, 0.5, 0.4)],
  fall: [...note(0, 440, 0.22), ...note(0.14, 329.63, 0.4)],
  question: [...note(0, 587.33, 0.2), ...note(0.12, 880, 0.36)],
} satisfies Readonly<Record<string, readonly Tone[]>>;
export type SoundId = keyof typeof SOUNDS;
export const SOUND_IDS = Object.keys(SOUNDS) as readonly SoundId[];

/** A sound as loud as the person wants it. The ear hears loudness in steps of the square. */
export const tonesAtVolume = (sound: SoundId, volume: number): readonly Tone[] =>
  SOUNDS[sound].map((tone) => ({ ...tone, volume: tone.volume * volume ** 2 }));
