import type { AvatarHue } from '@tevu/contracts/agents';
import { createMemo, Show } from 'solid-js';
import type { AvatarMood } from './agent-avatar.tsx';
import { inBothSchemes, spriteColors } from './sprite-colors.ts';
import { pixelSpriteFigure } from './sprite-figure.ts';
import { pixelSpriteLife } from './sprite-life.ts';
import { type Eyes, type SpriteShapes, spriteShapes } from './sprite-shapes.ts';

const MOOD_EYES: Readonly<Partial<Record<AvatarMood, Eyes>>> = {
  waiting: 'wide',
  queued: 'half',
  asleep: 'shut',
  failed: 'crossed',
};

interface FigureProps {
  readonly size: 'large' | 'small';
  readonly shapes: SpriteShapes;
  readonly mood: AvatarMood;
}

const Figure = (props: FigureProps) => (
  <g class={`pa-grid pa-grid-${props.size}`} transform={props.shapes.transform} style={{ '--pa-cell': `${props.shapes.cell}px` }}>
    <g class="pa-figure">
      <path class="pa-body" d={props.shapes.body} />
      <Show when={props.shapes.tips}>{(tips) => <path class="pa-body pa-tips" d={tips()} />}</Show>
      <path class="pa-eyes" d={props.shapes.eyes(MOOD_EYES[props.mood] ?? 'open')} />
    </g>
  </g>
);

interface PixelSpriteSvgProps {
  readonly seed: string;
  readonly hue: AvatarHue | null;
  readonly mood: AvatarMood;
}

/** The figure in both sizes. The stylesheet shows the one that fits, and moves it. */
export const PixelSpriteSvg = (props: PixelSpriteSvgProps) => {
  const figure = createMemo(() => pixelSpriteFigure(props.seed));
  const life = createMemo(() => pixelSpriteLife(props.seed));
  const large = createMemo(() => spriteShapes(figure().cells, figure().offset, life().tip));
  const small = createMemo(() => spriteShapes(figure().small, figure().smallOffset));
  const colors = createMemo(() => spriteColors(props.seed, props.hue));
  return (
    <svg
      class="pa"
      viewBox="0 0 48 48"
      aria-hidden="true"
      style={{
        '--pa-body': inBothSchemes(colors(), 'body'),
        '--pa-circle': inBothSchemes(colors(), 'circle'),
        '--pa-breathe': `${life().breatheSeconds}s`,
        '--pa-delay': `${life().delaySeconds}s`,
      }}
    >
      <circle cx="24" cy="24" r="24" />
      <Figure size="large" shapes={large()} mood={props.mood} />
      <Figure size="small" shapes={small()} mood={props.mood} />
    </svg>
  );
};
