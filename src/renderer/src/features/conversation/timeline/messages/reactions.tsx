/*
 * Sends and shows emoji reactions. The menu and the buttons below a message go through the
 * function that useReact() returns, which tells giving from taking back by the row's own reaction.
 * The buttons are drawn from the reactions stored in the row, grouped by emoji.
 */
import type { MessageReaction } from '@tevu/contracts/conversation-message';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, For, Show } from 'solid-js';
import { useAgents } from '../../../workspace/agents-context.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import { useUiErrors } from '../../ui-errors-context.tsx';
import { useChatView } from '../chat-view.ts';
import './reactions.css';

/**
 * The choice in the menu, in this order. The buttons below a message do not depend on it, so an
 * emoji that is not listed here still shows there.
 */
export const REACTIONS = ['👍', '❤️', '😄', '🎉', '👀', '👎'] as const;

/** The person has one reaction to a message; the same one again takes it back. */
export const useReact = (): ((row: AgentMessage, emoji: string) => void) => {
  const { t } = useText();
  const { source, target } = useChatView();
  const { appendUiError } = useUiErrors();
  // With 👍 given, another 👍 sends null, while 🎉 sends 🎉 in its place. The row is not changed here,
  // so a failure needs nothing undone, only the error shown.
  return (row, emoji) =>
    void source
      .react(row.id, row.reaction === emoji ? null : emoji)
      .catch((failure) => appendUiError(target, failure, t('chat.reactions.failed')));
};

/** Below a message. */
export const Reactions = (props: { row: AgentMessage }) => {
  const { t, format } = useText();
  const { agentOf } = useAgents();
  const react = useReact();
  // Groups stand in the order in which their emoji first occurs: 👍, 🎉, 👍 gives 👍 with two entries,
  // then 🎉 with one. Without reactions the map is empty and nothing is drawn.
  const byEmoji = createMemo(() => Map.groupBy(props.row.reactions ?? [], ({ emoji }) => emoji));
  // An agent that can no longer be found still counts, under a general name.
  const nameOf = ({ actor }: MessageReaction): string =>
    actor.kind === 'user' ? t('chat.message.you') : (agentOf(actor.agentId)?.name ?? t('chat.reactions.formerAgent'));
  return (
    <Show when={byEmoji().size > 0}>
      <div class="message-reactions">
        <For each={[...byEmoji().keys()]}>
          {(emoji) => {
            // Looked up in the memo at each read, because For keeps the button of an emoji that
            // stays while its group is replaced by a new one. The empty list covers a group that
            // has just gone.
            const given = () => byEmoji().get(emoji) ?? [];
            const names = () => format.list(given().map(nameOf));
            return (
              <button
                type="button"
                class="message-reaction"
                aria-pressed={props.row.reaction === emoji}
                aria-label={t('chat.reactions.label', { emoji, names: names() })}
                title={names()}
                onClick={() => react(props.row, emoji)}
              >
                {emoji}
                <Show when={given().length > 1}>
                  <span>{format.number(given().length)}</span>
                </Show>
              </button>
            );
          }}
        </For>
      </div>
    </Show>
  );
};
