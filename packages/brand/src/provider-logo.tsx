import { For, type JSX, splitProps } from 'solid-js';
import './provider-logo.css';

interface Stroke {
  /** On a grid of 24 units. */
  readonly path: string;
  readonly transform?: string;
  /** Thicker than the 1.5 units of an icon. */
  readonly width?: number;
  readonly filled?: boolean;
}

const capsule = 'M12 2.9a4.4 4.4 0 0 1 4.4 4.4v9.4a4.4 4.4 0 0 1-8.8 0V7.3A4.4 4.4 0 0 1 12 2.9z';

const rays = Array.from({ length: 12 }, (_, index) => {
  const [x, y] = [Math.cos((index * Math.PI) / 6), Math.sin((index * Math.PI) / 6)];
  const end = index % 2 === 0 ? 9 : 8;
  return `M${(12 + x * 2).toFixed(2)} ${(12 + y * 2).toFixed(2)}L${(12 + x * end).toFixed(2)} ${(12 + y * end).toFixed(2)}`;
}).join('');

/** Marks of our own that recall each provider by its letter or its form. */
const shapes: Readonly<Record<string, readonly Stroke[]>> = {
  acp: [{ path: 'M5 7.5 9.5 12 5 16.5M12.5 16.5H19' }],
  antigravity: [{ path: 'M4.5 19C9 19 8.5 5 12 5s3 14 7.5 14', width: 2 }],
  claude: [{ path: rays, width: 2.1 }],
  cline: [
    { path: 'M9 6.5h6a4 4 0 0 1 4 4v4a4 4 0 0 1-4 4H9a4 4 0 0 1-4-4v-4a4 4 0 0 1 4-4zM9.75 11.25v2.5M14.25 11.25v2.5M12 6.5V4' },
  ],
  codex: [0, 60, 120].map((degrees) => ({ path: capsule, transform: `rotate(${degrees} 12 12)` })),
  cursor: [{ path: 'M12 3.5 19.5 7.75v8.5L12 20.5l-7.5-4.25v-8.5zM4.5 7.75 12 12l7.5-4.25M12 12v8.5' }],
  deepseek: [
    {
      path: 'M4 8.5c0 6 3.5 9.5 8.5 9.5 4 0 6.5-3 6.5-6.5M4 8.5c2.5 0 3.5 1.5 5.5 1.5 3.5 0 4.5 3.5 7 3.5M19 11.5c-1.5-.500-2.5-2-2.5-4M19 11.5c.500-1 1.5-2 2.5-2',
    },
  ],
  grok: [{ path: 'M19.5 12a7.5 7.5 0 1 1-15 0 7.5 7.5 0 0 1 15 0zM4.5 20 19.5 4' }],
  inception: [{ path: 'M12 4 20 12l-8 8-8-8zM12 9v6' }],
  lmstudio: [{ path: 'M5 6.5h10M8 10.2h11M5 13.8h8M9 17.5h10', width: 2.2 }],
  muse: [{ path: 'M5 18V8.5c0-3 4-3 5 0l2 6 2-6c1-3 5-3 5 0V18', width: 2 }],
  opencode: [{ path: 'M6.5 4h11v16h-11zM10 7.5v9h4v-9z', filled: true }],
  openrouter: [
    { path: 'M3.5 12H8c3.5 0 4-4.5 7.5-4.5H20M8 12c3.5 0 4 4.5 7.5 4.5H20M17.5 5 20 7.5 17.5 10M17.5 14l2.5 2.5-2.5 2.5' },
  ],
  pi: [{ path: 'M5 7.5h14M9 7.5V18M15 7.5V15a3 3 0 0 0 3 3', width: 2 }],
};

/** For a provider that this build does not know. */
const unknownShape: readonly Stroke[] = [{ path: 'M12 3.5 19.5 7.75v8.5L12 20.5l-7.5-4.25v-8.5zM12 10v4M10 12h4' }];

export interface ProviderLogoProps extends JSX.SvgSVGAttributes<SVGSVGElement> {
  /** A provider's id. Others than ours get a neutral mark. */
  provider: string;
}

/** The mark of an agent provider, in its colour and as large as an icon. */
export const ProviderLogo = (props: ProviderLogoProps) => {
  const [own, rest] = splitProps(props, ['provider', 'class']);
  return (
    <svg
      viewBox="0 0 24 24"
      aria-hidden="true"
      {...rest}
      class={`tevu-provider-logo ${own.class ?? ''}`.trim()}
      data-provider={Object.hasOwn(shapes, own.provider) ? own.provider : 'unknown'}
    >
      <For each={Object.hasOwn(shapes, own.provider) ? shapes[own.provider] : unknownShape}>
        {(stroke) => (
          <path
            d={stroke.path}
            transform={stroke.transform}
            stroke-width={stroke.width}
            data-filled={stroke.filled ? '' : undefined}
          />
        )}
      </For>
    </svg>
  );
};
