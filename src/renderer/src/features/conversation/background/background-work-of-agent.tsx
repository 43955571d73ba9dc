import { Button } from '@tevu/ui/button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, onMount, Show } from 'solid-js';
import type { ChatNoticeProps } from '../../composer/notices/plugged-notices.ts';
import { useAgentTasks } from '../../workspace/threads/agent-tasks-context.tsx';
import { useConversation } from '../conversation-context.tsx';
import { chatKey } from '../model/chat-target.ts';
import { threadKey } from '../model/keys.ts';
import { useTurns } from '../turns-context.tsx';
import { BackgroundWorkCard } from './background-work-card.tsx';
import { backgroundWorkOpen, setBackgroundWorkOpen } from './background-work-open.ts';

/** Threads beside the chat, commands that earlier turns of the agent left running, and helpers that work on. */
export const BackgroundWorkOfAgent = (props: ChatNoticeProps) => {
  const { t } = useText();
  const turns = useTurns();
  const { chat } = useConversation();
  const tasks = useAgentTasks();
  const agentId = props.target.id;

  const work = () => turns.backgroundWork[threadKey(agentId, chat(agentId).threadId)] ?? [];
  const commands = () => work().filter(({ kind }) => kind !== 'agent');
  const helpers = createMemo(() =>
    work()
      .filter(({ kind }) => kind === 'agent')
      .map(({ id, title, startedAt }) => ({ id, title: title || t('chat.subagents.label'), startedAt, failed: false })),
  );
  const threads = createMemo(() =>
    tasks
      .threadsOf(agentId)
      .filter(({ state }) => state === 'running' || state === 'queued')
      .map(({ id, title, state, progress, updatedAt }) => ({
        id,
        title,
        detail: progress ?? (state === 'queued' ? t('conversation.threads.state.queued') : ''),
        startedAt: updatedAt,
      })),
  );
  onMount(() => {
    if (tasks.available()) void tasks.loadTasks(agentId);
  });
  /** Where the chat shows what a helper does. */
  const rowOf = (id: string) => chat(agentId).messages.findLast(({ subagents }) => subagents?.some((one) => one.id === id));
  const [isStopping, setStopping] = createSignal(false);
  const stop = async (): Promise<void> => {
    setStopping(true);
    const turnIds = new Set(helpers().flatMap(({ id }) => rowOf(id)?.turnId ?? []));
    await Promise.all([...turnIds].map((turnId) => turns.stopTurn(agentId, turnId)));
    setStopping(false);
  };
  const reveal = (id: string): void => {
    const messageId = rowOf(id)?.id;
    const row = [...document.querySelectorAll('[data-chat-search-message]')].find(
      (element) => element.getAttribute('data-chat-search-message') === messageId,
    );
    row?.scrollIntoView({ block: 'center' });
  };

  return (
    <Show when={threads().length + helpers().length + commands().length > 0}>
      <BackgroundWorkCard
        threads={threads()}
        onStopThread={(id) => void tasks.stopTask(agentId, id)}
        subagents={helpers()}
        commands={commands()}
        open={backgroundWorkOpen(chatKey(props.target)) ?? false}
        onOpenChange={(isOpen) => setBackgroundWorkOpen(chatKey(props.target), isOpen)}
        onOpenSubagent={reveal}
        subagentsAction={
          <Button variant="ghost" size="xs" loading={isStopping()} onClick={() => void stop()}>
            {t('chat.background.stop')}
          </Button>
        }
      />
    </Show>
  );
};
