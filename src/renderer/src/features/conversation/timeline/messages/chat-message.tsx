/*
 * Draws one message with what belongs to it: face, time, quote, the agent's steps, reactions,
 * actions and notes. Most of this is worked out from the row together with the source, steps and
 * replies of the chat view, while the composers tell whether the row still belongs to a pending
 * send. A quoted message that is not at hand is requested by an effect, and the memo that
 * describes the quote runs again when the chat's data changes. A silent answer gets a visible row
 * only if there are steps to show above it.
 */
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { agentColor } from '@tevu/ui/features/avatar/agent-color.ts';
import { MessageRow } from '@tevu/ui/features/message-list/message-row.tsx';
import { MessageBody, type QuotedMessage } from '@tevu/ui/features/message-text/message-body.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { UserAvatar } from '@tevu/ui/user-avatar.tsx';
import { createEffect, createMemo, Show } from 'solid-js';
import { useComposers } from '../../../composer/composers-context.tsx';
import { pendingSendRowId } from '../../../composer/outgoing/pending-send.ts';
import { useSettings } from '../../../settings/settings-context.tsx';
import { useAgents } from '../../../workspace/agents-context.tsx';
import { usePresence } from '../../../workspace/presence-context.tsx';
import { BlockCards } from '../../cards/block-cards.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import { formatMessageTime } from '../../model/message-projection.ts';
import { plainRecord } from '../../model/stored-record.ts';
import { useChatView } from '../chat-view.ts';
import { silentAgentAnswer } from '../rows/new-messages.ts';
import { TurnSummary } from '../steps/turn-summary.tsx';
import { answerMeta } from './answer-meta.ts';
import { DeliveryMark, type DeliveryState } from './delivery-mark.tsx';
import { memberName } from './member-author.ts';
import { MessageActions } from './message-actions.tsx';
import { PendingSendNote } from './pending-send-note.tsx';
import { Reactions } from './reactions.tsx';

/** In milliseconds. What is older when it is drawn was there before, and only comes into view. */
const IS_NEW = 1000;

/** What was said, by the person, the agent, or somebody of the team. */
export const ChatMessage = (props: { row: AgentMessage; isContinued: boolean }) => {
  const { t } = useText();
  const { chat, replies, source, steps, target } = useChatView();
  const { generalSettings } = useSettings();
  const { modelOptions } = useAgents();
  const { teamPresence } = usePresence();
  const composers = useComposers();

  // Worked out once, when the component is created, so a message does not turn old or new while it
  // is drawn. Drawn 400 ms after its creation it is new, drawn after 5 seconds it is not. A date
  // that cannot be parsed gives NaN, which compares as false.
  const isNew = Date.now() - Date.parse(props.row.createdAt) < IS_NEW;
  const agent = () => source.speakerOf(props.row).agent;
  const member = () => props.row.senderMember;
  // The author 'you' also stands on messages of team members; only senderMember tells them apart.
  const isOwn = () => props.row.author === 'you' && !member();
  // Also used for the author of a quoted message, so it takes the row as an argument. For a
  // member, the name in the team's presence goes before the one stored with the message, and a
  // general text stands in when memberName() accepts neither.
  const nameOf = (row: AgentMessage): string => {
    if (row.author === 'agent') return source.speakerOf(row).name;
    const { senderMember } = row;
    if (!senderMember) return t('chat.message.you');
    const known = teamPresence().members.find(({ id }) => id === senderMember.id);
    return memberName(known?.name, senderMember.name) ?? t('chat.message.memberFallback');
  };
  // Found only while the composers hold a send for this row. Its presence takes the actions away,
  // and its 'failed' state puts PendingSendNote in the place of the interruption text.
  const send = createMemo(() => composers.sendsOf(target).find((one) => pendingSendRowId(one) === props.row.id));
  const delivery = (): DeliveryState => {
    // A failure stored in the row goes before a pending send.
    if (props.row.status === 'failed') return 'failed';
    return send() ? 'sending' : 'sent';
  };

  const quoted = createMemo((): QuotedMessage | undefined => {
    const { replyToMessageId: id } = props.row;
    if (!id) return undefined;
    // The loaded messages are searched first; chat.references serves quoted messages that are not
    // among them.
    const message = chat.messages.find((row) => plainRecord(row).id === id) ?? chat.references[id];
    // unavailableId() and loadingId() name the row that replies, not the one it quotes. An entry
    // in missingReferences counts only as long as the message is absent, so one that turns up
    // later is shown after all.
    const isGone = replies.unavailableId() === props.row.id || (chat.missingReferences[id] && !message);
    // A quote about which nothing is known yet counts as loading, too. With the id 'm7' in none of
    // the three places, the state is 'loading', and the effect below then asks for 'm7'.
    const isLoading = replies.loadingId() === props.row.id || !(message || isGone);
    return {
      authorName: message ? nameOf(message) : '',
      message,
      state: isGone ? 'unavailable' : isLoading ? 'loading' : undefined,
      onOpen: () => void replies.open(props.row),
    };
  });
  createEffect(() => {
    const { replyToMessageId: id } = props.row;
    const quote = quoted();
    // The 'unavailable' state is what ends the requests for a message that cannot be had. Until
    // then, each new quote object without a message asks again, so loadQuoted() can be called more
    // than once for the same id.
    if (id && quote && !quote.message && quote.state !== 'unavailable') void source.loadQuoted(id);
  });

  const turnSteps = createMemo(() => steps.stepsAbove(props.row));
  const time = () => <time dateTime={props.row.createdAt}>{formatMessageTime(props.row.createdAt)}</time>;
  // The first match wins: a recorded stop outcome is more exact than a failed status, and that
  // goes before what the steps tell. The text shows only where no failed send has its own note.
  const interruption = (): string | undefined => {
    const { claudeStopOutcome } = props.row;
    if (claudeStopOutcome === 'not-sent') return t('chat.message.claudeNotSent');
    if (claudeStopOutcome === 'response-interrupted') return t('chat.message.claudeResponseInterrupted');
    if (props.row.author === 'agent' && props.row.status === 'failed') return t('chat.message.cutOff');
    return steps.isInterruptedAt(props.row) ? t('chat.message.interrupted') : undefined;
  };
  /** Where several agents answer, their runs show elsewhere. */
  const meta = () => {
    const { author, turnId } = props.row;
    const speaker = source.agentId === undefined || author !== 'agent' || turnId === undefined ? undefined : agent();
    // Undefined when the turn names no model. Then only a running answer gets a line, for which
    // answerMeta() takes the agent's present model.
    const model = steps.modelOf(turnId);
    // What the agent runs on now need not be what it ran on then.
    if (!speaker || (model === undefined && !steps.isRunning(props.row))) return undefined;
    // Before the options are there, an empty list makes answerMeta() show the model's id instead
    // of its name.
    return answerMeta(speaker, model, modelOptions() ?? []);
  };
  // If there are no steps either, an empty element with the message's id is all that remains, so
  // the id can still be found in the document.
  const isSilent = createMemo(() => silentAgentAnswer(props.row));

  return (
    <Show when={!isSilent() || turnSteps().length > 0} fallback={<div data-chat-search-message={props.row.id} />}>
      <MessageRow
        messageId={props.row.id}
        isOwn={isOwn()}
        authorName={nameOf(props.row)}
        isNew={isNew}
        showsAuthor={!props.isContinued}
        face={
          <Show when={member()} fallback={<AgentAvatar agent={agent()} />}>
            <UserAvatar user={{ name: nameOf(props.row), email: '' }} decorative />
          </Show>
        }
        time={time()}
        answerMeta={meta()}
        actions={send() ? undefined : () => <MessageActions row={props.row} />}
        note={
          <Show when={send()?.state === 'failed' && send()} fallback={interruption()}>
            {(failed) => <PendingSendNote send={failed()} />}
          </Show>
        }
        style={{ '--agent-color': agent() && agentColor(agent()!) }}
      >
        <Show when={turnSteps().length > 0}>
          <TurnSummary
            steps={turnSteps()}
            facts={steps.factsAbove(props.row)}
            startsOpen={generalSettings().showAgentSteps}
            agentName={steps.agentName}
            readDetail={steps.detailReader(props.row.turnId)}
          />
        </Show>
        <Show when={props.row.questionPrompt}>
          <BlockCards row={props.row} />
        </Show>
        <Show when={!props.row.questionPrompt && !isSilent()}>
          <MessageBody
            message={props.row}
            quoted={quoted()}
            aside={
              <Show when={isOwn()}>
                <span class="sent-mark">
                  {time()}
                  <DeliveryMark state={delivery()} />
                </span>
              </Show>
            }
          />
        </Show>
        <Reactions row={props.row} />
      </MessageRow>
    </Show>
  );
};
