/*
 * Shows what an agent asks the person: one question and one approval at a time, taken from the
 * chat's own thread first and then from the agent's task threads. ChatCards looks the agent up and
 * mounts AgentCards, whose memos pick the items from the turns store. Answers go back through that
 * store, and a card stays until its item is no longer the one picked. A question is drawn as the
 * agent's own block once a chat message carries it, and as plain questions until then. The picked
 * items also give the text of the live notice.
 */
import type { PromptAnswers } from '@tevu/contracts/prompts';
import { uiBlockAnswersFromResponse } from '@tevu/contracts/ui-block-questions';
import type { ConversationUiBlock } from '@tevu/contracts/ui-block-state';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, Show } from 'solid-js';
import { PluggedParts } from '../../../plugged-parts.tsx';
import { useComposers } from '../../composer/composers-context.tsx';
import { ComposerNoticeLive, useNoticeLive } from '../../composer/notices/notice-live.tsx';
import { useServers } from '../../servers/servers-context.tsx';
import { useSettings } from '../../settings/settings-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useAgentTasks } from '../../workspace/threads/agent-tasks-context.tsx';
import { useConversation } from '../conversation-context.tsx';
import type { AgentProfile } from '../model/agent-profile.ts';
import { useSidePanel } from '../panel/side-panel-context.ts';
import { useAgentChatView } from '../timeline/chat-view.ts';
import type { PendingPrompt } from '../turns.ts';
import { useTurns } from '../turns-context.tsx';
import { ApprovalCard } from './approval/approval-card.tsx';
import { APPROVAL_TITLE } from './approval/command-approval-card.tsx';
import { UiBlockingBlock } from './blocks/ui-blocking-block.tsx';
import './chat-cards.css';
import { agentChat } from '../model/chat-target.ts';
import { waitingCards } from './plugged-cards.ts';
import { QuestionPromptBubble } from './question/question-prompt-bubble.tsx';
import { returnFocus } from './return-focus.ts';
import { alwaysAllowFor } from './standing-level.ts';

/**
 * Busy and error belong to one prompt. The keyed Show in AgentCards builds a new instance for
 * another prompt object, so neither carries over. Skipping takes the same path as answering, with
 * an empty set of answers.
 */
const OpenBlock = (props: { block: ConversationUiBlock; prompt: PendingPrompt; ref: (card: HTMLElement) => void }) => {
  const { t, errorMessage } = useText();
  const turns = useTurns();
  const [busy, setBusy] = createSignal(false);
  const [error, setError] = createSignal<string>();
  // The old error goes before a new try. A falsy result from answerPrompt frees the block again,
  // so the person can retry with the message from onError in view.
  const answer = async (answers: PromptAnswers): Promise<void> => {
    setBusy(true);
    setError(undefined);
    const onError = (failure: unknown): void => void setError(errorMessage(failure, t('app.errorStatus.answer')));
    // One that was taken stays busy until the card goes.
    if (!(await turns.answerPrompt(props.prompt, answers, { onError }))) setBusy(false);
  };
  return (
    <UiBlockingBlock
      ref={props.ref}
      spec={props.block.spec}
      state={props.block.state}
      busy={busy()}
      error={error()}
      onRespond={(response) => void answer(uiBlockAnswersFromResponse(props.block.spec, response))}
      onSkip={() => void answer({})}
    />
  );
};

const AgentCards = (props: { agent: AgentProfile }) => {
  const { t } = useText();
  const turns = useTurns();
  const composers = useComposers();
  const { chat } = useConversation();
  const { generalSettings } = useSettings();
  const { activeServerId } = useServers();
  // Needs an active server at mount. It is read once, so toComposer keeps aiming at this server.
  const serverId = activeServerId()!;
  // Read once, which holds only because ChatCards mounts this component under a keyed Show:
  // another agent gets a new instance.
  const agentId = props.agent.id;
  // The chat's state goes before the agent record, and null means that neither names a thread.
  const threadId = (): string | null => chat(agentId).threadId ?? props.agent.threadId;

  const tasks = useAgentTasks();
  /** What the agent asks in a thread beside its chat is asked here, once the chat itself asks nothing. */
  const threadIds = createMemo(() => [threadId(), ...tasks.threadsOf(agentId).map((task) => task.threadId)]);
  // Undefined for the chat's own thread, so the heading above the cards appears only for something
  // asked in a task's thread.
  const titleOf = (asked: { readonly threadId: string }) =>
    asked.threadId === threadId() ? undefined : tasks.threadsOf(agentId).find((task) => task.threadId === asked.threadId)?.title;

  // The order of threadIds decides, not the order of asking. With threads A, B and prompts b1, a1,
  // a2, the first match of each thread gives a1, b1, and a1 is shown. Once a1 is no longer
  // pending, a2 comes next, still ahead of b1.
  const question = createMemo(() => {
    const asked = turns.pendingPrompts.filter(
      (item): item is PendingPrompt => item.type === 'prompt' && item.agentId === agentId,
    );
    // A thread without a prompt yields an empty list, which flatMap drops, so the first entry is a
    // real prompt or there is none.
    return threadIds().flatMap((id) => asked.find((item) => item.threadId === id) ?? [])[0] ?? null;
  });
  /** A card of the agent's own. Until the chat has it, its plain questions ask the same. */
  const blockOf = ({ requestId }: PendingPrompt) =>
    chat(agentId).messages.findLast((row) => row.questionPrompt?.requestId === requestId)?.uiBlock;
  // Follows the same order of threads as the question but is picked apart from it, so both cards
  // can stand at once.
  const approval = createMemo(() => threadIds().flatMap((id) => turns.approvalOf(agentId, id) ?? [])[0] ?? null);
  const { permissions } = useAgentChatView();
  const { openSidePanelPane } = useSidePanel();

  // Only the first question of a prompt is put into words. The title of the approval stands in
  // when there is no question, and the text is empty when nothing waits.
  useNoticeLive(() => {
    const [asked] = question()?.questions ?? [];
    const kind = approval()?.kind;
    const text = asked?.question ?? (kind && t(APPROVAL_TITLE[kind]));
    return text ? t('prompt.asks', { name: props.agent.name, question: text }) : '';
  });

  const toComposer = (): void => composers.focusComposer(agentChat(serverId, agentId));

  // In the 'around' window the column is hidden, not unmounted, so the busy and error state of an
  // open block survives a visit to older messages.
  return (
    // It stands at the end of the chat, not of an older page.
    <div class="chat-cards-column" hidden={chat(agentId).windowMode === 'around'}>
      <PluggedParts plugs={waitingCards} given={props} />
      <Show when={titleOf(question() ?? approval() ?? { threadId: '' })}>
        {(title) => <p class="chat-cards-thread">{t('chat.cards.ofThread', { title: title() })}</p>}
      </Show>
      <Show when={question()} keyed>
        {(asked) => (
          <Show
            when={blockOf(asked)}
            fallback={
              <QuestionPromptBubble
                ref={(card) => returnFocus(card, toComposer)}
                questions={asked.questions}
                autoPick={asked.autoPick}
                sendShortcut={generalSettings().sendShortcut}
                onSubmit={(answers) => turns.answerPrompt(asked, answers)}
                onWait={() => void turns.snoozeQuestionAutoPick(asked)}
              />
            }
          >
            {(block) => <OpenBlock block={block()} prompt={asked} ref={(card) => returnFocus(card, toComposer)} />}
          </Show>
        )}
      </Show>
      <Show when={approval()} keyed>
        {(waiting) => (
          <ApprovalCard
            ref={(card) => returnFocus(card, toComposer)}
            approval={waiting}
            agentName={props.agent.name}
            approvalMode={permissions.approvalMode()}
            alwaysAllow={alwaysAllowFor(waiting, permissions)}
            onOpenPermissions={() => openSidePanelPane('settings')}
            onApprove={() => turns.respondToApproval(waiting, 'accept')}
            onReject={() => turns.respondToApproval(waiting, 'decline')}
            onReadWhole={() => turns.readWholeApproval(waiting)}
          />
        )}
      </Show>
    </div>
  );
};

/** What waits for the person's answer in an agent's chat. Nothing in it takes the focus by itself. */
export const ChatCards = (props: { agentId: string }) => {
  // An id without an agent draws nothing. The keyed Show hands over the plain record and rebuilds
  // the cards for another one.
  const { agentOf } = useAgents();
  return (
    <Show when={agentOf(props.agentId)} keyed>
      {/* An agent is the same record for as long as it is there. */}
      {(agent) => (
        <div class="chat-cards">
          <ComposerNoticeLive>
            <AgentCards agent={agent} />
          </ComposerNoticeLive>
        </div>
      )}
    </Show>
  );
};
