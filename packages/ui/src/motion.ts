/** Whether the person asked the system for less motion. Read it right before a motion starts: it changes live. */
export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

const rootProperty = (name: string): string => getComputedStyle(document.documentElement).getPropertyValue(name).trim();

/**
 * A time property of the root element in milliseconds. A property that is missing or zero reads as `fallback`, so ask
 * `prefersReducedMotion` first: reduced motion sets some durations to zero.
 */
export const motionDuration = (name: string, fallback: number): number => {
  const value = rootProperty(name);
  const factor = !value.endsWith('ms') && value.endsWith('s') ? 1000 : 1;
  return Number.parseFloat(value) * factor || fallback;
};

/** An easing property of the root element, as animations take it. */
export const motionEasing = (name: string, fallback = 'ease'): string => rootProperty(name) || fallback;

export interface Spring {
  /** The length of the motion, in seconds. */
  readonly response: number;
  /** Above 0 and at most 1. At 1 it does not overshoot. */
  readonly dampingFraction: number;
}

/** The spring that the design tokens hold under a name, such as "island-open". */
export const springToken = (name: 'island-open' | 'island-close' | 'island-hover' | 'island-content' | 'ui-move'): Spring => ({
  response: Number.parseFloat(rootProperty(`--tevu-spring-${name}-response`)) || 0.35,
  dampingFraction: Number.parseFloat(rootProperty(`--tevu-spring-${name}-damping`)) || 1,
});

/** How far a spring has come after `time` seconds: from 0 towards 1. */
export const springProgress = (time: number, { response, dampingFraction }: Spring): number => {
  const phase = ((2 * Math.PI) / response) * time;
  if (dampingFraction === 1) return 1 - Math.exp(-phase) * (1 + phase);
  const damped = Math.sqrt(1 - dampingFraction ** 2);
  const envelope = Math.exp(-dampingFraction * phase);
  return 1 - envelope * (Math.cos(damped * phase) + (dampingFraction / damped) * Math.sin(damped * phase));
};

/**
 * A spring as keyframes, to be played with linear easing over `response` seconds. A spring is still short of its target
 * after that time: the progress is stretched so that the last frame rests exactly on it.
 */
export const springKeyframes = (spring: Spring, frame: (progress: number) => Keyframe, sampleCount = 32): Keyframe[] => {
  const end = springProgress(spring.response, spring);
  return Array.from({ length: sampleCount + 1 }, (_, index) => {
    const offset = index / sampleCount;
    const progress = index === sampleCount ? 1 : springProgress(offset * spring.response, spring) / end;
    return { ...frame(progress), offset };
  });
};

/** A spring as the easing of a transition that takes `response` seconds, so that the browser turns it round midway. */
export const springEasing = (spring: Spring): string => {
  const samples: number[] = [];
  springKeyframes(spring, (progress) => {
    samples.push(Number(progress.toFixed(4)));
    return {};
  });
  return `linear(${samples.join(', ')})`;
};
