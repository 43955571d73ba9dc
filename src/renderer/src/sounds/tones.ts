/** Short synthesised sounds, all through one audio context of the page. */

/** One oscillator of a sound. */
export interface Tone {
  /** Seconds after the sound began. */
  readonly at: number;
  readonly type: OscillatorType;
  readonly frequency: number;
  /** Reached at the tone's end. */
  readonly endFrequency?: number;
  readonly duration: number;
  /** The loudest moment, from 0 to 1. */
  readonly volume: number;
}
export interface PlayingSound {
  readonly stop: () => void;
}

const SILENCE = 0.0001;
const ATTACK_SECONDS = 0.008;
/** A sound that had to wait longer for the audio device would tell of something past. */
const LONGEST_WAIT_MS = 300;
/** A running context keeps the audio device awake. */
const IDLE_MS = 20_000;

export const soundLength = (tones: readonly Tone[]): number => Math.max(0, ...tones.map(({ at, duration }) => at + duration));

let context: AudioContext | null = null;
let idle: ReturnType<typeof setTimeout> | undefined;
/** The audio context of all interface sounds. */
export const appSoundContext = (): AudioContext => {
  context ??= new AudioContext({ latencyHint: 'interactive' });
  return context;
};
const forgetContext = (): void => {
  context?.close().catch(() => {});
  context = null;
};

const startTone = (audio: AudioContext, start: number, tone: Tone): OscillatorNode => {
  const begin = start + tone.at;
  const end = begin + tone.duration;
  const oscillator = new OscillatorNode(audio, { type: tone.type, frequency: tone.frequency });
  const gain = new GainNode(audio, { gain: 0 });
  oscillator.frequency.setValueAtTime(tone.frequency, begin);
  if (tone.endFrequency !== undefined) oscillator.frequency.exponentialRampToValueAtTime(tone.endFrequency, end);
  gain.gain.setValueAtTime(SILENCE, begin);
  gain.gain.exponentialRampToValueAtTime(Math.max(SILENCE, tone.volume), begin + ATTACK_SECONDS);
  gain.gain.exponentialRampToValueAtTime(SILENCE, end);
  oscillator.connect(gain).connect(audio.destination);
  oscillator.addEventListener('ended', () => {
    oscillator.disconnect();
    gain.disconnect();
  });
  oscillator.start(begin);
  oscillator.stop(end);
  return oscillator;
};

/** Plays a sound now. Undefined when nothing can be heard; a failure is nobody's trouble. */
export const playTones = (tones: readonly Tone[]): PlayingSound | undefined => {
  const heard = tones.filter(({ volume }) => volume > 0);
  try {
    const audio = appSoundContext();
    let playing: readonly OscillatorNode[] | null = [];
    const start = (): void => {
      clearTimeout(idle);
      idle = setTimeout(() => void audio.suspend(), soundLength(heard) * 1000 + IDLE_MS);
      const now = audio.currentTime;
      playing = heard.map((tone) => startTone(audio, now, tone));
    };
    if (audio.state === 'running') start();
    else {
      const asked = performance.now();
      audio
        .resume()
        .then(() => {
          if (playing && performance.now() - asked <= LONGEST_WAIT_MS) start();
        })
        .catch(forgetContext);
    }
    return {
      stop: () => {
        for (const oscillator of playing ?? []) oscillator.stop();
        playing = null;
      },
    };
  } catch {
    forgetContext();
    return undefined;
  }
};
