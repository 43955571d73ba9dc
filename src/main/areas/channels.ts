import { type ChannelTurns, noChannels } from '../../backend/neighbours/channels.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly channels: ChannelTurns;
  }
}

export const builders = {
  // TODO(channels): channels, in which several agents work for several people.
  channels: () => noChannels,
} satisfies Builders;
