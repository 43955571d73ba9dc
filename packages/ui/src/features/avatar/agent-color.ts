import type { AgentFace } from './agent-avatar.tsx';
import { inBothSchemes, spriteColors } from './sprite-colors.ts';

/** The agent's own colour, as CSS that follows the scheme: for its turning ring, and for the place where it writes. */
export const agentColor = ({ avatarSeed, avatarHue }: Pick<AgentFace, 'avatarSeed' | 'avatarHue'>): string =>
  inBothSchemes(spriteColors(avatarSeed, avatarHue), 'body');
