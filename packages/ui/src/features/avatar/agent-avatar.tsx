import type { AvatarHue } from '@tevu/contracts/agents';
import { createEffect, createMemo, createSignal, type JSX, on, onCleanup, Show } from 'solid-js';
import { cx } from '../../cx.ts';
import './agent-avatar.css';
import { refreshAvatarLife, watchAvatarLife } from './avatar-life.ts';
import { PixelSpriteSvg } from './pixel-sprite-svg.tsx';
import { pixelSpriteLife } from './sprite-life.ts';

/** What a face shows of an agent. */
export interface AgentFace {
  readonly avatarSeed: string;
  readonly avatarHue: AvatarHue | null;
  readonly avatarUrl?: string | null | undefined;
}

export type AvatarMood = 'idle' | 'working' | 'connecting' | 'waiting' | 'responded' | 'failed' | 'queued' | 'asleep';

export interface AgentAvatarProps {
  readonly agent?: AgentFace | null | undefined;
  /** These three win over the agent's own; a hue or an address of null does too. */
  readonly seed?: string | null | undefined;
  readonly hue?: AvatarHue | null | undefined;
  readonly url?: string | null | undefined;
  /** When the figure breathes: while the pointer is on its row or button, never, or always. */
  readonly motion?: 'hover' | 'idle' | 'always' | undefined;
  readonly mood?: AvatarMood | undefined;
  /** Lets the face blink and look around, as long as few enough are on the screen. */
  readonly live?: boolean | undefined;
  readonly class?: string | undefined;
  readonly style?: JSX.CSSProperties | undefined;
}

/**
 * An agent's face: its photo, or else the figure of its seed. 28 px, unless `--agent-avatar-size` says another size. Screen
 * readers pass it over, because the agent's name stands beside it.
 */
export const AgentAvatar = (props: AgentAvatarProps) => {
  const seed = createMemo(() => props.seed ?? props.agent?.avatarSeed ?? 'agent');
  const hue = () => (props.hue === undefined ? (props.agent?.avatarHue ?? null) : props.hue);
  const url = createMemo(() => (props.url === undefined ? props.agent?.avatarUrl : props.url));
  const mood = createMemo(() => props.mood ?? 'idle');
  const [hasFailed, setFailed] = createSignal(false);
  createEffect(on(url, () => setFailed(false), { defer: true }));
  const classes = () => cx('agent-avatar', `agent-avatar-motion-${props.motion ?? 'hover'}`, props.class);

  const Sprite = () => {
    const live = (element: HTMLElement): void => {
      if (!props.live) return;
      onCleanup(watchAvatarLife(element, () => pixelSpriteLife(seed())));
      createEffect(on(mood, refreshAvatarLife, { defer: true }));
    };
    return (
      <span class={cx(classes(), 'agent-avatar-pixel')} style={props.style} data-mood={mood()} aria-hidden="true" ref={live}>
        <PixelSpriteSvg seed={seed()} hue={hue()} mood={mood()} />
      </span>
    );
  };
  return (
    <Show when={!hasFailed() && url()} fallback={<Sprite />}>
      {(address) => (
        <span class={cx(classes(), 'agent-avatar-custom')} style={props.style} data-mood={mood()} aria-hidden="true">
          <img src={address()} alt="" draggable={false} onError={() => setFailed(true)} />
        </span>
      )}
    </Show>
  );
};
