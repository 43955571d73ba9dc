import type { ConversationMemoryChange } from '@tevu/contracts/turn-records';
import { shortPath } from '@tevu/ui/features/message-text/files/short-path.ts';
import { useMessageScope } from '@tevu/ui/features/message-text/message-scope.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, type JSX, Match, Show, Switch } from 'solid-js';
import { type ReadStepDetail, StepDetail } from './step-detail.tsx';
import { StepGlyph, type StepGlyphKind } from './step-glyph.tsx';
import { useDuration } from './step-times.ts';
import type { ToolStep, TurnStep } from './turn-steps.ts';

export interface StepRowProps {
  readonly step: TurnStep;
  readonly agentName: (agentId: string) => string;
  readonly readDetail?: ReadStepDetail | undefined;
}

/** A line that has more to show than fits. */
const OpeningLine = (props: { glyph: StepGlyphKind; children: JSX.Element; more?: JSX.Element }) => {
  const [isOpen, setOpen] = createSignal(false);
  return (
    <>
      <button type="button" class="step-line" aria-expanded={isOpen()} onClick={() => setOpen(!isOpen())}>
        <StepGlyph kind={props.glyph} />
        {props.children}
      </button>
      <Show when={isOpen()}>{props.more}</Show>
    </>
  );
};
const Line = (props: { glyph: StepGlyphKind; children: JSX.Element }) => (
  <div class="step-line">
    <StepGlyph kind={props.glyph} />
    {props.children}
  </div>
);

/** What was not allowed was only asked for. */
const TELLING = { running: 'doing', declined: 'asked', done: 'action', failed: 'action' } as const;

const Tool = (props: { step: ToolStep; agentName: (agentId: string) => string; readDetail?: ReadStepDetail | undefined }) => {
  const { t } = useText();
  const duration = useDuration();
  const isRunning = () => props.step.status === 'running';
  const recipients = () => (props.step.action === 'message' ? props.step.recipientAgentIds : undefined);
  const scope = useMessageScope();
  const place = () => (props.step.action === 'edit' || props.step.action === 'read' ? props.step.target : undefined);
  const target = () => (props.step.action === 'command' ? props.step.command : props.step.target) || props.step.toolName;
  return (
    <OpeningLine
      glyph={props.step.action}
      more={<Show when={props.readDetail}>{(read) => <StepDetail step={props.step} read={read()} />}</Show>}
    >
      <span classList={{ 'agent-activity-label': isRunning() }}>
        {t(`chat.steps.${TELLING[props.step.status]}.${props.step.action}`)}
      </span>
      {/* Names are words, everything else is code. */}
      <Show
        when={recipients()}
        fallback={<code title={place()}>{place() ? shortPath(place()!, scope.workspacePath) : target()}</code>}
      >
        {(agentIds) => <span class="step-text">{agentIds().map(props.agentName).join(', ')}</span>}
      </Show>
      <Show when={props.step.status === 'failed'}>
        <span class="step-failed">{t('chat.steps.result.failed')}</span>
      </Show>
      <Show when={props.step.status === 'declined'}>
        <span class="step-declined">{t('chat.steps.result.declined')}</span>
      </Show>
      <Show when={!isRunning() && (props.step.durationMs ?? 0) >= 1000}>
        <time>{duration(props.step.durationMs!)}</time>
      </Show>
    </OpeningLine>
  );
};

const Memory = (props: { change: ConversationMemoryChange }) => {
  const { t } = useText();
  return (
    <OpeningLine glyph="memory">
      <span class="step-text">
        {t(`chat.steps.memory.${props.change.action}`)}:{' '}
        <Show when={props.change.previousText}>{(text) => <del>{text()} </del>}</Show>
        <Show when={props.change.action === 'forgotten'} fallback={props.change.text}>
          <del>{props.change.text}</del>
        </Show>
      </span>
    </OpeningLine>
  );
};

/** Some models begin each thought with a title in bold. */
const withoutBold = (thought: string): string => thought.replace(/\*\*(.+?)\*\*/g, '$1');

/** One step of a turn in a line. A press shows the rest of it. */
export const StepRow = (props: StepRowProps) => {
  const { sourceText } = useText();
  return (
    <li class="step">
      <Switch>
        <Match when={props.step.kind === 'tool' && props.step}>
          {(step) => <Tool step={step()} agentName={props.agentName} readDetail={props.readDetail} />}
        </Match>
        <Match when={props.step.kind === 'memory' && props.step}>{(step) => <Memory change={step().change} />}</Match>
        <Match when={props.step.kind === 'thinking' && props.step}>
          {(step) => (
            <OpeningLine glyph="thinking">
              <span class="step-text">{withoutBold(step().text)}</span>
            </OpeningLine>
          )}
        </Match>
        <Match when={props.step.kind === 'progress' && props.step}>
          {(step) => (
            <Line glyph="tool">
              <span class="step-text">{sourceText(step().text)}</span>
            </Line>
          )}
        </Match>
        <Match when={props.step.kind === 'memory-summary' && props.step}>
          {(step) => (
            <Line glyph="memory">
              <span class="step-text">{sourceText(step().text)}</span>
            </Line>
          )}
        </Match>
      </Switch>
    </li>
  );
};
