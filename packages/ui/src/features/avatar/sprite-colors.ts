import { AVATAR_HUES, type AvatarHue } from '@tevu/contracts/agents';
import { seededRandom } from './seeded-random.ts';

export interface SpriteColors {
  readonly body: string;
  /** The disc behind the figure. The eyes are holes that show it. */
  readonly circle: string;
}

interface HueColors {
  readonly dark: SpriteColors;
  /** The same hue, darkened until it stands at least 3.2 to 1 on its disc. */
  readonly light: SpriteColors;
}

const HUE_COLORS: Readonly<Record<AvatarHue, HueColors>> = {
  0: { dark: { body: '#fc8680', circle: '#341e1e' }, light: { body: '#d45956', circle: '#fee7e6' } },
  30: { dark: { body: '#fda261', circle: '#352419' }, light: { body: '#c76a17', circle: '#ffecdf' } },
  55: { dark: { body: '#f1c961', circle: '#332b19' }, light: { body: '#a98000', circle: '#fcf4df' } },
  100: { dark: { body: '#99d576', circle: '#222e1e' }, light: { body: '#59962d', circle: '#ebf7e4' } },
  150: { dark: { body: '#77e0ab', circle: '#1c3027' }, light: { body: '#109b66', circle: '#e4f9ee' } },
  185: { dark: { body: '#5edada', circle: '#182e30' }, light: { body: '#009596', circle: '#dff8f8' } },
  215: { dark: { body: '#69c2f8', circle: '#192935' }, light: { body: '#1f8dc4', circle: '#e1f3fe' } },
  245: { dark: { body: '#8fa5fa', circle: '#1f2336' }, light: { body: '#677cd4', circle: '#e9edfe' } },
  280: { dark: { body: '#c29bf7', circle: '#292135' }, light: { body: '#986ecd', circle: '#f3ebfd' } },
  320: { dark: { body: '#f792c3', circle: '#341f2b' }, light: { body: '#c86095', circle: '#fde9f3' } },
};

/** The hue that a seed brings along, for an agent whose owner chose none. Part of the format of the faces. */
export const seedHue = (seed: string): AvatarHue => AVATAR_HUES[Math.floor(AVATAR_HUES.length * seededRandom(`${seed}:hue`)())]!;

export const spriteColors = (seed: string, hue: AvatarHue | null): HueColors => HUE_COLORS[hue ?? seedHue(seed)];

/** A colour of each scheme as one CSS value, which follows the scheme of the place where it stands. */
export const inBothSchemes = (colors: HueColors, part: keyof SpriteColors): string =>
  `light-dark(${colors.light[part]}, ${colors.dark[part]})`;
