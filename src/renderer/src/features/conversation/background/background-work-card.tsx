import type { AgentBackgroundWork } from '@tevu/contracts/runtime-snapshot';
import { Button } from '@tevu/ui/button.tsx';
import { ChevronDownIcon, ChevronRightIcon, CircleXIcon, LoaderCircleIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createUniqueId, For, type JSX, type ParentProps, Show } from 'solid-js';
import { createElapsed, useDuration } from '../timeline/steps/step-times.ts';
import './background-work-card.css';

export interface BackgroundSubagent {
  readonly id: string;
  readonly title: string;
  readonly startedAt: string;
  readonly failed: boolean;
}

export interface BackgroundThread {
  readonly id: string;
  readonly title: string;
  /** What it does now, or why it waits. */
  readonly detail: string;
  readonly startedAt: string;
}

interface BackgroundWorkCardProps {
  readonly threads: readonly BackgroundThread[];
  readonly onStopThread: (id: string) => void;
  readonly subagents: readonly BackgroundSubagent[];
  readonly commands: AgentBackgroundWork['items'];
  readonly open: boolean;
  readonly onOpenChange: (isOpen: boolean) => void;
  readonly onOpenSubagent: (id: string) => void;
  /** Beside the heading of the subagents. */
  readonly subagentsAction?: JSX.Element;
}

const TimeSince = (props: { startedAt: string }) => {
  const duration = useDuration();
  const elapsed = createElapsed(() => Date.parse(props.startedAt));
  return <time>{duration(elapsed())}</time>;
};

const TaskMark = (props: { failed?: boolean }) => (
  <span class="background-work-mark" data-state={props.failed ? 'failed' : 'active'}>
    <Show when={props.failed} fallback={<LoaderCircleIcon size="sm" />}>
      <CircleXIcon size="sm" />
    </Show>
  </span>
);

export const BackgroundGroup = (props: ParentProps<{ label: string; action?: JSX.Element }>) => {
  const heading = createUniqueId();
  return (
    <section class="background-group" aria-labelledby={heading}>
      <header>
        <h3 id={heading}>{props.label}</h3>
        {props.action}
      </header>
      <ul>{props.children}</ul>
    </section>
  );
};

/** What goes on in a chat after its turn. */
export const BackgroundWorkCard = (props: BackgroundWorkCardProps) => {
  const { t } = useText();
  const list = createUniqueId();
  const count = (): number => props.threads.length + props.subagents.length + props.commands.length;
  return (
    <section class="background-work" aria-label={t('chat.background.title', { count: count() })}>
      <button
        type="button"
        class="background-work-toggle"
        aria-expanded={props.open}
        aria-controls={list}
        onClick={() => props.onOpenChange(!props.open)}
      >
        <TaskMark />
        <span>{t('chat.background.title', { count: count() })}</span>
        <Show when={props.open} fallback={<ChevronRightIcon size="sm" />}>
          <ChevronDownIcon size="sm" />
        </Show>
      </button>
      <div id={list} hidden={!props.open} class="background-work-groups">
        <Show when={props.threads.length > 0}>
          <BackgroundGroup label={t('chat.background.group.threads', { count: props.threads.length })}>
            <For each={props.threads}>
              {(thread, index) => (
                <li style={{ '--task-list-index': index() }}>
                  <TaskMark />
                  <span title={thread.detail}>
                    {thread.title}
                    <Show when={thread.detail}>
                      <small>{thread.detail}</small>
                    </Show>
                  </span>
                  <TimeSince startedAt={thread.startedAt} />
                  <Button
                    variant="ghost"
                    size="xs"
                    aria-label={t('chat.background.stopThread', { title: thread.title })}
                    onClick={() => props.onStopThread(thread.id)}
                  >
                    {t('chat.background.stop')}
                  </Button>
                </li>
              )}
            </For>
          </BackgroundGroup>
        </Show>
        <Show when={props.subagents.length > 0}>
          <BackgroundGroup
            label={t('chat.background.group.subagents', { count: props.subagents.length })}
            action={props.subagentsAction}
          >
            <For each={props.subagents}>
              {(subagent, index) => (
                <li data-state={subagent.failed ? 'failed' : 'active'} style={{ '--task-list-index': index() }}>
                  <TaskMark failed={subagent.failed} />
                  <button
                    type="button"
                    aria-label={t('chat.subagents.open', {
                      title: subagent.title,
                      state: t(`chat.subagents.state.${subagent.failed ? 'failed' : 'running'}`),
                    })}
                    onClick={() => props.onOpenSubagent(subagent.id)}
                  >
                    {subagent.title}
                  </button>
                  <Show when={subagent.failed} fallback={<TimeSince startedAt={subagent.startedAt} />}>
                    <span data-failed="">{t('chat.subagents.state.failed')}</span>
                  </Show>
                </li>
              )}
            </For>
          </BackgroundGroup>
        </Show>
        <Show when={props.commands.length > 0}>
          <BackgroundGroup label={t('chat.background.group.commands', { count: props.commands.length })}>
            <For each={props.commands}>
              {(command, index) => (
                <li data-kind={command.kind} style={{ '--task-list-index': index() }}>
                  <TaskMark />
                  <code title={command.title}>{command.title}</code>
                  <TimeSince startedAt={command.startedAt} />
                </li>
              )}
            </For>
          </BackgroundGroup>
        </Show>
      </div>
    </section>
  );
};
