import { cx } from '../../cx.ts';
import { AgentAvatar, type AgentFace, type AvatarMood } from '../avatar/agent-avatar.tsx';
import { agentColor } from '../avatar/agent-color.ts';
import { SidebarAgentIndicator } from './agent-indicator.tsx';
import { agentMood, type SidebarAgentState } from './agent-state.ts';

interface AgentStateAvatarProps {
  readonly agent: AgentFace;
  readonly state: SidebarAgentState | null | undefined;
  /** What the face shows, when that is not the mood of the state. */
  readonly mood?: AvatarMood | undefined;
  readonly live?: boolean;
  readonly class?: string;
}

/** An agent's face in the ring of what it does now. */
export const AgentStateAvatar = (props: AgentStateAvatarProps) => (
  <span class={cx('agent-state-avatar', props.class)} style={{ '--agent-color': agentColor(props.agent) }}>
    <AgentAvatar agent={props.agent} mood={props.mood ?? agentMood(props.state)} live={props.live} />
    <SidebarAgentIndicator variant="orbit" state={() => props.state} />
  </span>
);
