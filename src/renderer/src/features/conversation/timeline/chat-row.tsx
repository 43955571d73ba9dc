import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { agentColor } from '@tevu/ui/features/avatar/agent-color.ts';
import { MessageRow } from '@tevu/ui/features/message-list/message-row.tsx';
import { MessageBody } from '@tevu/ui/features/message-text/message-body.tsx';
import { useText } from '@tevu/ui/text.tsx';
import type { AgentMessage } from '../model/agent-message.ts';
import { formatMessageTime } from '../model/message-projection.ts';
import { useChatView } from './chat-view.ts';

/** One row of the chat. */
export const ChatRow = (props: { row: AgentMessage }) => {
  const { t } = useText();
  const { agent } = useChatView();
  const isOwn = () => props.row.author === 'you';
  const time = () => <time dateTime={props.row.createdAt}>{formatMessageTime(props.row.createdAt)}</time>;
  return (
    <MessageRow
      messageId={props.row.id}
      isOwn={isOwn()}
      authorName={isOwn() ? t('chat.message.you') : agent.name}
      face={<AgentAvatar agent={agent} />}
      time={time()}
      style={{ '--agent-color': agentColor(agent) }}
    >
      <MessageBody message={props.row} aside={isOwn() ? time() : undefined} />
    </MessageRow>
  );
};
