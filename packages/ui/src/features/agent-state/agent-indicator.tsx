import { type Accessor, Match, Show, Switch } from 'solid-js';
import { MessageCircleQuestionMarkIcon, MousePointer2Icon, ShieldCheckIcon } from '../../icon.tsx';
import './agent-indicator.css';
import { type OrbitKind, orbitKind, type SidebarAgentState, type WaitReason } from './agent-state.ts';
import { pauseWhenOffscreen } from './turning-rings.ts';

interface SidebarAgentIndicatorProps {
  readonly state: Accessor<SidebarAgentState | null | undefined>;
  /** "orbit": a ring round the face whose box it stands in. Else a small mark that stands by itself or at a corner. */
  readonly variant?: 'orbit' | 'badge';
}

/** Shapes tell the kinds apart: colour may be missed. */
const Ring = (props: { readonly kind: OrbitKind }) => (
  <svg
    class={`agent-orbit agent-orbit-${props.kind}`}
    aria-hidden="true"
    ref={(ring) => pauseWhenOffscreen(ring as unknown as Element)}
  >
    <circle cx="50%" cy="50%" pathLength="100" />
    <Show when={props.kind === 'waiting'}>
      <circle class="agent-orbit-dot" cx="85.2%" cy="18.3%" />
    </Show>
  </svg>
);

/**
 * What an agent is doing: an arc that turns while it works, a ring with a dot when it needs the person, a broken one after a
 * failure, a dashed one while its work waits. `--agent-color` colours the arc.
 */
export const SidebarAgentIndicator = (props: SidebarAgentIndicatorProps) => (
  <Switch>
    <Match when={props.variant === 'orbit'}>
      {/* Made anew for each kind, so that it turns from the start */}
      <Show when={orbitKind(props.state())} keyed>
        {(kind) => <Ring kind={kind} />}
      </Show>
    </Match>
    <Match when={props.state()}>
      {(state) => (
        <span class="agent-badge" data-state={orbitKind(state()) ?? state().kind} aria-hidden="true">
          <Show when={orbitKind(state())} keyed>
            {(kind) => <Ring kind={kind} />}
          </Show>
        </span>
      )}
    </Match>
  </Switch>
);

/** What the person is asked for. */
export const SidebarWaitIcon = (props: { readonly reason: WaitReason }) => (
  <Switch>
    <Match when={props.reason === 'question'}>
      <MessageCircleQuestionMarkIcon size="xs" />
    </Match>
    <Match when={props.reason === 'approval'}>
      <ShieldCheckIcon size="xs" />
    </Match>
    <Match when={props.reason === 'takeover'}>
      <MousePointer2Icon size="xs" />
    </Match>
  </Switch>
);
