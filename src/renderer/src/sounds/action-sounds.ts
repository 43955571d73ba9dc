/** The short cues of the controls themselves. Off until a person chooses a theme. */
import type { SoundEmphasis } from '@tevu/ui/sound-cue.ts';
import { onSoundPreferencesChange, soundPreferences } from './sound-preferences.ts';
import { playTones, type Tone } from './tones.ts';

/**
 * A name added here needs a voice in VOICES, which the type of that table demands.
 * readActionSoundTheme accepts only names from this list.
 */
export const SOUND_THEMES = ['warm', 'mech', 'bubble', 'press'] as const;
export type SoundTheme = (typeof SOUND_THEMES)[number];
export type ActionCue = 'tap' | 'open' | 'close' | 'toggle' | 'select' | 'navigate' | 'typing' | 'loading' | 'success' | 'error';

/** What a cue is made of: beginnings in seconds, and heights over the theme's own note. */
const CUES: Readonly<Record<ActionCue, readonly (readonly [at: number, height: number])[]>> = {
  tap: [[0, 1]],
  open: [
    [0, 1],
    [0.045, 1.5],
  ],
  close: [
    [0, 1.5],
    [0.045, 1],
  ],
  toggle: [
    [0, 1.25],
    [0.03, 1.25],
  ],
  select: [[0, 1.5]],
  navigate: [[0, 1.25]],
  typing: [[0, 2]],
  loading: [
    [0, 1],
    [0.12, 1],
  ],
  success: [
    [0, 1],
    [0.07, 1.25],
    [0.14, 1.5],
  ],
  error: [
    [0, 1],
    [0.1, 0.75],
  ],
};
interface Voice {
  readonly type: OscillatorType;
  readonly frequency: number;
  /** Where a tone ends, over where it began. */
  readonly glide: number;
  readonly duration: number;
  readonly volume: number;
}
/**
 * The cue's height multiplies the frequency, and the glide bends the result: 'open' in bubble
 * begins its tones at 480 and 720 Hz and ends them at 816 and 1224.
 */
const VOICES: Readonly<Record<SoundTheme, Voice>> = {
  warm: { type: 'sine', frequency: 392, glide: 1, duration: 0.09, volume: 0.22 },
  mech: { type: 'square', frequency: 1400, glide: 0.4, duration: 0.016, volume: 0.05 },
  bubble: { type: 'sine', frequency: 480, glide: 1.7, duration: 0.07, volume: 0.2 },
  press: { type: 'triangle', frequency: 210, glide: 0.6, duration: 0.05, volume: 0.3 },
};
const LOUDNESS: Readonly<Record<SoundEmphasis, number>> = { subtle: 0.5, normal: 1, strong: 1.5 };

const ENABLED_KEY = 'tevu:action-sounds';
const THEME_KEY = 'tevu:action-sound-theme';
/** What the storage would not take. */
const unsaved = new Map<string, string>();
/**
 * The unsaved value goes first, since the storage may still hold an older one. Storage that cannot
 * be read counts as no choice, which means off and 'warm'.
 */
const read = (key: string): string | null => {
  try {
    return unsaved.get(key) ?? localStorage.getItem(key);
  } catch {
    return null;
  }
};
const save = (key: string, value: string): void => {
  try {
    localStorage.setItem(key, value);
    // Only after the write went through. A leftover here would hide the stored value from read.
    unsaved.delete(key);
  } catch {
    unsaved.set(key, value);
  }
};

export const isActionSoundEnabled = (): boolean => read(ENABLED_KEY) === 'true';
/** The theme stays chosen while the sounds are off. */
export const readActionSoundTheme = (): SoundTheme => {
  const saved = read(THEME_KEY);
  return SOUND_THEMES.find((theme) => theme === saved) ?? 'warm';
};

/** What the kit plays now. */
let voice: Voice | null = null;
/**
 * Playing looks at `voice` and not at the storage, so this has to run after a change of either
 * key.
 */
const applyChoice = (): void => {
  voice = isActionSoundEnabled() ? VOICES[readActionSoundTheme()] : null;
};

export const playActionSound = (cue: ActionCue, { emphasis = 'normal' }: { readonly emphasis?: SoundEmphasis } = {}): void => {
  const { volume } = soundPreferences();
  // There is no voice before the first applyChoice, nor while the sounds are off.
  if (!voice || volume <= 0) return;
  const { type, frequency, glide, duration, volume: loudness } = voice;
  // A strong 'tap' in press at volume 0.5 is one tone from 210 down to 126 Hz, with a loudness of
  // 0.3 × 1.5 × 0.5 = 0.225.
  playTones(
    CUES[cue].map(
      ([at, height]): Tone => ({
        at,
        type,
        frequency: frequency * height,
        endFrequency: frequency * height * glide,
        duration,
        volume: loudness * LOUDNESS[emphasis] * volume,
      }),
    ),
  );
};

/** Lets the person hear what they have chosen. */
export const replayActionSoundChoice = (): void => playActionSound('success');
export const setActionSoundChoice = (choice: SoundTheme | 'off'): void => {
  save(ENABLED_KEY, String(choice !== 'off'));
  // This must come before applyChoice, while the old voice is still set: the goodbye sounds in the
  // theme that is being left. The replay below then finds no voice and stays silent.
  if (choice === 'off') playActionSound('close');
  else save(THEME_KEY, choice);
  applyChoice();
  replayActionSoundChoice();
};

const MARKED_CUES = ['open', 'close', 'toggle', 'select', 'navigate'] as const;
const emphasisOf = (control: Element): SoundEmphasis => {
  const emphasis = control.getAttribute('data-sound-emphasis');
  return emphasis === 'subtle' || emphasis === 'strong' ? emphasis : 'normal';
};
/**
 * An attribute such as data-sound-open wins, in the order of MARKED_CUES if there are several.
 * Next counts the value of data-sound-tap, so data-sound-tap="toggle" gives 'toggle'. An empty or
 * unlisted value, even 'success', gives 'tap'.
 */
const pressedCue = (control: Element): ActionCue => {
  const marked = MARKED_CUES.find((cue) => control.hasAttribute(`data-sound-${cue}`));
  const tap = control.getAttribute('data-sound-tap');
  return marked ?? MARKED_CUES.find((cue) => cue === tap) ?? 'tap';
};
/**
 * Joined with commas into one selector list, so closest finds the nearest control with one of
 * these attributes, even from an icon inside it.
 */
const PRESSABLE = ['tap', ...MARKED_CUES].map((cue) => `[data-sound-${cue}]`).join();
const followControls = (): void => {
  // In the capture phase the cue is picked before the control's own handlers can change its
  // attributes or stop the event.
  addEventListener(
    'click',
    ({ target }) => {
      const control = target instanceof Element ? target.closest(PRESSABLE) : null;
      if (control) playActionSound(pressedCue(control), { emphasis: emphasisOf(control) });
    },
    { capture: true },
  );
  addEventListener(
    'input',
    ({ target }) => {
      const field = target instanceof Element ? target.closest('[data-sound-typing]') : null;
      if (field) playActionSound('typing', { emphasis: 'subtle' });
    },
    { capture: true },
  );
};

let isStarted = false;
/** Once for the page: its controls are heard from now on, as this or another window chooses. */
export const startActionSounds = (): void => {
  // A second round of listeners would play the cues twice for one click.
  if (isStarted) return;
  isStarted = true;
  applyChoice();
  onSoundPreferencesChange(applyChoice);
  // The browser sends this event to the other windows only, which is why setActionSoundChoice
  // applies its choice itself. A null key means that the whole storage was cleared.
  addEventListener('storage', ({ key }) => {
    if (key === null || key === ENABLED_KEY || key === THEME_KEY) applyChoice();
  });
  followControls();
};
