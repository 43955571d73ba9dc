/*
 * Draws what a marker line names, as a button when a press opens something and as plain text
 * otherwise. AgentButton handles an agent that is gone and passes a present one on to
 * ActionTarget, which makes the choice between button and text.
 */
import { AgentAvatar, type AgentFace } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, Show } from 'solid-js';

export interface MarkedAgent extends AgentFace {
  readonly id: string;
  readonly name: string;
}

export const AgentFaceMark = (props: { agent?: AgentFace | undefined }) => (
  <AgentAvatar agent={props.agent} motion="idle" class="chat-action-face" />
);

interface AgentButtonProps {
  /**
   * When undefined, the unavailable text is shown, and fallbackId appears only as its title.
   */
  readonly agent: MarkedAgent | undefined;
  /** Of an agent that is gone. */
  readonly fallbackId: string;
  /**
   * When missing, no onOpen is passed on, so the agent's name is not a button.
   */
  readonly onSelectAgent?: ((agentId: string) => void) | undefined;
}
/** An agent that a line of the chat names. */
export const AgentButton = (props: AgentButtonProps) => {
  const { t } = useText();
  return (
    <Show
      when={props.agent}
      fallback={
        <span class="chat-action-target" data-unavailable="" title={props.fallbackId}>
          <AgentFaceMark />
          {t('chat.marker.unavailableAgent')}
        </span>
      }
    >
      {(agent) => (
        <ActionTarget
          name={agent().name}
          icon={<AgentFaceMark agent={agent()} />}
          actionLabel={t('chat.marker.openChat', { name: agent().name })}
          onOpen={props.onSelectAgent && (() => props.onSelectAgent?.(agent().id))}
        />
      )}
    </Show>
  );
};

interface ActionTargetProps {
  readonly name: string;
  readonly icon?: JSX.Element;
  /** What a press does. */
  readonly actionLabel?: string | undefined;
  /**
   * Its presence makes the button. Show hands the child an accessor, hence the double call at the
   * press: the first reads the current handler, the second runs it.
   */
  readonly onOpen?: (() => void) | undefined;
}
/** The thing that a line of the chat is about. It is a button only when something opens. */
export const ActionTarget = (props: ActionTargetProps) => (
  <Show
    when={props.onOpen}
    fallback={
      <span class="chat-action-target">
        {props.icon}
        {props.name}
      </span>
    }
  >
    {(open) => (
      <button
        type="button"
        class="chat-action-target"
        aria-label={props.actionLabel}
        data-sound-navigate=""
        onClick={() => open()()}
      >
        {props.icon}
        {props.name}
      </button>
    )}
  </Show>
);
