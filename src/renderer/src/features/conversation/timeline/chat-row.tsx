import { AGENT_SETUP_ITEM_TYPE } from '@tevu/contracts/conversation-item-types';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, ErrorBoundary, Match, Show, Switch } from 'solid-js';
import { useSettings } from '../../settings/settings-context.tsx';
import { ActionMarkerRow } from '../cards/action-marker-row.tsx';
import { AgentSetupLine } from '../cards/empty/agent-setup-line.tsx';
import type { AgentMessage } from '../model/agent-message.ts';
import { plainRecord } from '../model/stored-record.ts';
import './chat-row.css';
import { useChatView } from './chat-view.ts';
import { UnreadDivider } from './marks/unread-divider.tsx';
import { ChatMessage } from './messages/chat-message.tsx';
import { TaskList } from './messages/task-list.tsx';
import { silentAgentAnswer } from './rows/new-messages.ts';
import { dayMarkerLabel, pauseMarkerLabel, withinGroupingWindow } from './rows/time-marks.ts';
import { SubagentGroup } from './steps/subagent-group.tsx';
import { TaskResultRow } from './steps/task-result-row.tsx';
import { TurnSummary } from './steps/turn-summary.tsx';

/** What the agent did in a turn that has no answer to stand above. */
const StepsOfTurn = (props: { row: AgentMessage }) => {
  const { steps } = useChatView();
  const { generalSettings } = useSettings();
  return (
    <div class="steps-of-turn" data-chat-search-message={props.row.id}>
      <TurnSummary
        steps={steps.stepsOfTurn(props.row.turnId)}
        startsOpen={generalSettings().showAgentSteps}
        agentName={steps.agentName}
        readDetail={steps.detailReader(props.row.turnId)}
      />
    </div>
  );
};

const Content = (props: { row: AgentMessage; isContinued: boolean }) => (
  <Switch fallback={<ChatMessage row={props.row} isContinued={props.isContinued} />}>
    <Match when={props.row.kind === 'action-marker'}>
      <ActionMarkerRow row={props.row} />
    </Match>
    <Match when={props.row.itemType === AGENT_SETUP_ITEM_TYPE}>
      <AgentSetupLine text={props.row.body} messageId={props.row.id} />
    </Match>
    <Match when={props.row.kind === 'plan' && props.row.plan}>{(plan) => <TaskList row={props.row} plan={plan()} />}</Match>
    <Match when={props.row.kind === 'subagents' && props.row.subagents}>
      {(subagents) => <SubagentGroup messageId={props.row.id} subagents={subagents()} />}
    </Match>
    <Match when={props.row.kind === 'task-result' && props.row.taskResult}>
      {(result) => <TaskResultRow row={props.row} result={result()} />}
    </Match>
    <Match when={props.row.kind === 'memory-changes'}>
      <StepsOfTurn row={props.row} />
    </Match>
  </Switch>
);

const isSameAuthor = (one: AgentMessage, other: AgentMessage): boolean =>
  one.author === other.author && one.senderMember?.id === other.senderMember?.id;

/** One row of the chat, with what stands above it. */
export const ChatRow = (props: { row: AgentMessage }) => {
  const { t, format } = useText();
  const { chat, timeline, news } = useChatView();
  const above = createMemo(() => timeline.above(props.row));
  const timeMark = createMemo(() => {
    const before = above()?.createdAt;
    const { createdAt } = props.row;
    // Whether a day begins here shows once the message above has come.
    if (before === undefined && chat.page.hasOlder) return null;
    return dayMarkerLabel(before, createdAt, { t, format }) ?? pauseMarkerLabel(before, createdAt, { t, format });
  });
  const isFirstUnread = (): boolean => news.dividerKey() === timeline.rowKey(props.row);
  const isContinued = createMemo((): boolean => {
    const before = above();
    if (!before || timeMark() !== null || isFirstUnread()) return false;
    const [one, other] = [plainRecord(before), plainRecord(props.row)];
    const areWords = one.kind === 'text' && other.kind === 'text' && !silentAgentAnswer(one);
    return areWords && isSameAuthor(one, other) && withinGroupingWindow(one.createdAt, other.createdAt);
  });
  return (
    <ErrorBoundary
      fallback={(failure) => {
        console.error('[tevu] A message could not be drawn.', failure);
        return <p class="chat-row-failed">{t('chat.row.failed')}</p>;
      }}
    >
      <Show when={timeMark()}>{(label) => <p class="time-mark">{label()}</p>}</Show>
      <Show when={isFirstUnread()}>
        <UnreadDivider />
      </Show>
      <Content row={props.row} isContinued={isContinued()} />
    </ErrorBoundary>
  );
};
