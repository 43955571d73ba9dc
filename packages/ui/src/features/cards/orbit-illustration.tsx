import type { AvatarHue } from '@tevu/contracts/agents';
import { For } from 'solid-js';
import { cx } from '../../cx.ts';
import { AgentAvatar } from '../avatar/agent-avatar.tsx';
import './orbit-illustration.css';

/** An agent's face, as it looks everywhere. */
export interface Sigil {
  readonly seed: string;
  readonly hue?: AvatarHue | undefined;
  readonly url?: string | undefined;
}

const [WIDTH, HEIGHT] = [280, 140];
/** From the inside; each is half as high as it is wide. */
const RINGS = [52, 92, 132];
/** Ring, and angle in degrees. */
const SLOTS: readonly (readonly [ring: number, angle: number])[] = [
  [1, 215],
  [2, 325],
  [2, 160],
  [1, 40],
  [0, 275],
];
const placeOf = (index: number): { left: string; top: string } => {
  const [ring, angle] = SLOTS[index]!;
  const radians = (angle * Math.PI) / 180;
  return {
    left: `${50 + (Math.cos(radians) * RINGS[ring]! * 100) / WIDTH}%`,
    top: `${50 + (Math.sin(radians) * RINGS[ring]! * 50) / HEIGHT}%`,
  };
};

interface OrbitIllustrationProps {
  readonly sigils: readonly Sigil[];
  readonly class?: string | undefined;
}

/** For a place where nothing is yet: the product in the middle, and agents around it. Screen readers pass it over. */
export const OrbitIllustration = (props: OrbitIllustrationProps) => (
  <div class={cx('orbit-illustration', props.class)} aria-hidden="true">
    <svg aria-hidden="true" viewBox={`0 0 ${WIDTH} ${HEIGHT}`} fill="none" stroke="currentcolor">
      <For each={RINGS}>{(radius) => <ellipse cx={WIDTH / 2} cy={HEIGHT / 2} rx={radius} ry={radius / 2} />}</For>
      <g transform={`translate(${WIDTH / 2 - 12} ${HEIGHT / 2 - 12}) scale(1.5)`} fill="var(--tevu-text-dim)" stroke="none">
        <path d="M1 1h8v14a5 5 0 0 1-5-5V6H1z" />
        <path d="M10 1h5a5 5 0 0 1-5 5z" />
      </g>
    </svg>
    <For each={props.sigils.slice(0, SLOTS.length)}>
      {(sigil, index) => (
        <span class="orbit-illustration-face" style={placeOf(index())}>
          <AgentAvatar seed={sigil.seed} hue={sigil.hue ?? null} url={sigil.url ?? null} motion="idle" />
        </span>
      )}
    </For>
  </div>
);
