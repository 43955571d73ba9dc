import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { agentColor } from '@tevu/ui/features/avatar/agent-color.ts';
import { MessageRow } from '@tevu/ui/features/message-list/message-row.tsx';
import { AttachmentCards } from '@tevu/ui/features/message-text/attachments/attachment-cards.tsx';
import { MessageBody, type QuotedMessage } from '@tevu/ui/features/message-text/message-body.tsx';
import { useMessageScope } from '@tevu/ui/features/message-text/message-scope.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { useAgents } from '../../workspace/agents-context.tsx';
import type { AgentMessage } from '../model/agent-message.ts';
import { formatMessageTime } from '../model/message-projection.ts';
import { plainRecord } from '../model/stored-record.ts';
import { useChatView } from '../timeline/chat-view.ts';
import { ActionMarkerLine } from './markers/action-marker-line.tsx';
import { markerCards } from './plugged-cards.ts';

/** The text of a message between agents, as its sender said it. */
const ExchangeText = (props: { row: AgentMessage }) => {
  const { t } = useText();
  const { agentOf } = useAgents();
  const scope = useMessageScope();
  const { chat, replies } = useChatView();
  const nameOf = (agentId: string | undefined): string => agentOf(agentId)?.name ?? t('chat.marker.unavailableAgent');
  const sender = () => agentOf(props.row.exchange?.senderAgentId);
  /** What it answers, if that is among the messages that are loaded. */
  const request = createMemo((): QuotedMessage | undefined => {
    const id = props.row.exchange?.replyToMessageId;
    const message = id ? chat.messages.find((row) => plainRecord(row).exchange?.messageId === id) : undefined;
    return (
      message && {
        authorName: nameOf(message.exchange?.senderAgentId),
        message,
        onOpen: () => void replies.open({ id: props.row.id, replyToMessageId: message.id }),
      }
    );
  });
  return (
    <MessageRow
      messageId={props.row.id}
      isOwn={false}
      authorName={nameOf(props.row.exchange?.senderAgentId)}
      onOpenAuthor={sender() && scope.onSelectAgent && (() => scope.onSelectAgent?.(sender()!.id))}
      face={<AgentAvatar agent={sender()} />}
      time={<time dateTime={props.row.createdAt}>{formatMessageTime(props.row.createdAt)}</time>}
      style={{ '--agent-color': sender() && agentColor(sender()!) }}
    >
      <MessageBody message={props.row} quoted={request()} />
    </MessageRow>
  );
};

/** What stands in a chat in place of a message: what an agent did beside talking. */
export const ActionMarkerRow = (props: { row: AgentMessage }) => {
  const { agentList } = useAgents();
  const scope = useMessageScope();
  const { timeline } = useChatView();
  const card = () => markerCards.find(({ id }) => id === props.row.actionMarker?.kind)?.content;
  const isOpenMessage = (): boolean => {
    const marker = props.row.actionMarker;
    return marker?.kind === 'agent-message' && marker.expanded === true;
  };
  return (
    <Show when={props.row.actionMarker}>
      {(marker) => (
        <>
          <div class="chat-action-row" data-chat-search-message={isOpenMessage() ? undefined : props.row.id}>
            <Show
              when={card()}
              fallback={
                <ActionMarkerLine
                  marker={marker()}
                  body={props.row.body}
                  agents={agentList()}
                  onSelectAgent={scope.onSelectAgent}
                  onOpenSite={scope.onOpenLink}
                  onToggle={() => timeline.toggleMarker(props.row)}
                  onOpenMember={timeline.toggleText}
                />
              }
            >
              {(content) => <Dynamic component={content()} marker={marker()} row={props.row} />}
            </Show>
            <Show when={!isOpenMessage() && props.row.exchange?.direction === 'incoming' && props.row.attachments?.length}>
              <AttachmentCards attachments={props.row.attachments!} />
            </Show>
          </div>
          <Show when={isOpenMessage()}>
            <ExchangeText row={props.row} />
          </Show>
        </>
      )}
    </Show>
  );
};
