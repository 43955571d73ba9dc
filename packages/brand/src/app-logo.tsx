import { type JSX, splitProps } from 'solid-js';
import './app-logo.css';

export interface AppLogoProps extends JSX.SvgSVGAttributes<SVGSVGElement> {
  /** Which build it stands for: each has a colour of its own. */
  variant?: 'production' | 'dev' | 'preview' | undefined;
  /** "blink": the leaf opens when the logo appears. */
  animation?: 'blink' | undefined;
  /** The leaf moves under the pointer. */
  interactive?: boolean | undefined;
}

/** The application's logo: the mark on a tile. */
export const AppLogo = (props: AppLogoProps) => {
  const [own, rest] = splitProps(props, ['variant', 'animation', 'interactive', 'class']);
  return (
    <svg
      viewBox="0 0 64 64"
      aria-hidden="true"
      {...rest}
      class={`tevu-app-logo ${own.class ?? ''}`.trim()}
      data-variant={own.variant ?? 'production'}
      data-animation={own.animation}
      data-interactive={own.interactive ? '' : undefined}
    >
      <rect class="app-logo-background" width="64" height="64" rx="14.4" />
      <path class="app-logo-node" d="M14 14h20v35a12.5 12.5 0 0 1-12.5-12.5v-10H14z" />
      <path class="app-logo-node app-logo-leaf" d="M36.5 14H50a13.5 13.5 0 0 1-13.5 13.5z" />
    </svg>
  );
};
