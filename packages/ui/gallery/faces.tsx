/*
 * Draws agent avatars by colour, size, mood and seed. A fixed seed isolates the size or mood being
 * compared, while the colour row derives a seed from each hue, so shape varies there too. The
 * faces to choose from come from sigilCandidateSeeds, share one hue and are not live.
 */
import { AVATAR_HUES } from '@tevu/contracts/agents';
import { AgentAvatar, type AvatarMood } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { sigilCandidateSeeds } from '@tevu/ui/features/avatar/avatar-choices.ts';
import { For } from 'solid-js';
import { Row, Specimen, Stack } from './frame/specimen.tsx';

/**
 * The order here is the order across each row. The type rejects an unknown mood but does not
 * notice a missing one, so a new mood has to be added by hand.
 */
const moods: readonly AvatarMood[] = ['idle', 'working', 'connecting', 'waiting', 'responded', 'failed', 'queued', 'asleep'];

export default () => (
  <>
    <Specimen title="Ten colours">
      <Row>
        <For each={AVATAR_HUES}>{(hue) => <AgentAvatar seed={`face-${hue}`} hue={hue} live />}</For>
      </Row>
    </Specimen>
    <Specimen title="Sizes">
      <Row>
        <For each={[56, 28, 24, 16]}>
          {(size) => <AgentAvatar seed="agent-112" style={{ '--agent-avatar-size': `${size}px` }} live />}
        </For>
      </Row>
    </Specimen>
    <Specimen title="Moods">
      <Stack>
        <For each={[56, 28, 24]}>
          {(size) => (
            <Row>
              <For each={moods}>
                {(mood) => <AgentAvatar seed="agent-155" mood={mood} style={{ '--agent-avatar-size': `${size}px` }} live />}
              </For>
            </Row>
          )}
        </For>
      </Stack>
    </Specimen>
    <Specimen title="Faces to choose from">
      <Row>
        <For each={sigilCandidateSeeds('agent-1', 'agent-1', 0)}>{(seed) => <AgentAvatar seed={seed} hue={280} />}</For>
      </Row>
    </Specimen>
  </>
);
