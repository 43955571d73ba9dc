/**
 * What a control tells the interface sounds. The player listens to the whole page and reads these attributes of the
 * pressed control; an attribute that is `undefined` is not there.
 */
export type SoundCueAttribute =
  | 'data-sound-tap'
  | 'data-sound-open'
  | 'data-sound-close'
  | 'data-sound-toggle'
  | 'data-sound-select'
  | 'data-sound-navigate'
  | 'data-sound-typing';

/** How loud the cue of a control is: `data-sound-emphasis`. */
export type SoundEmphasis = 'subtle' | 'normal' | 'strong';

/** The cues that replace a button's tap. */
export const soundCueAttributes: readonly SoundCueAttribute[] = [
  'data-sound-tap',
  'data-sound-open',
  'data-sound-close',
  'data-sound-toggle',
  'data-sound-select',
  'data-sound-navigate',
  'data-sound-typing',
];
