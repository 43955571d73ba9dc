import type { AvatarHue } from '@tevu/contracts/agents';
import type { MessageKey } from '@tevu/i18n/messages/en/index';

const texts = <const Id extends 'bookkeeper' | 'engineer' | 'organizer' | 'researcher' | 'support' | 'writer'>(id: Id) => ({
  id,
  name: `agent.ready.${id}.name` as const,
  /** What it does, in two or three words. */
  title: `agent.ready.${id}.title` as const,
  /** Its instructions. */
  purpose: `agent.ready.${id}.purpose` as const,
  starterPrompts: [`agent.ready.${id}.start1`, `agent.ready.${id}.start2`, `agent.ready.${id}.start3`] as const,
});

/** An agent that only has to be taken on. Its texts are message keys. */
export interface ReadyAgent {
  readonly id: string;
  readonly name: MessageKey;
  readonly title: MessageKey;
  readonly purpose: MessageKey;
  readonly starterPrompts: readonly MessageKey[];
  readonly avatarSeed: string;
  readonly avatarHue: AvatarHue;
}

export const READY_AGENTS: readonly ReadyAgent[] = [
  { ...texts('researcher'), avatarSeed: 'face-93', avatarHue: 55 },
  { ...texts('bookkeeper'), avatarSeed: 'face-145', avatarHue: 100 },
  { ...texts('engineer'), avatarSeed: 'face-69', avatarHue: 280 },
  { ...texts('writer'), avatarSeed: 'face-150', avatarHue: 320 },
  { ...texts('organizer'), avatarSeed: 'face-104', avatarHue: 185 },
  { ...texts('support'), avatarSeed: 'face-97', avatarHue: 215 },
];
