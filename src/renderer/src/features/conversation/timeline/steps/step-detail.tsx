import { changesOfPatch } from '@tevu/contracts/file-changes';
import type { TurnStepDetail, TurnStepText } from '@tevu/contracts/turn-steps';
import { CodeBlock } from '@tevu/ui/features/message-text/code/code-block.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createResource, Match, Show, Switch } from 'solid-js';
import { FileChanges } from '../../changes/file-changes.tsx';
import { useDuration } from './step-times.ts';
import type { ToolStep } from './turn-steps.ts';

export type ReadStepDetail = (itemId: string) => Promise<TurnStepDetail>;

/** A tool's input is mostly JSON; a command in it is what a person wants to see. */
const readableInput = (text: string): { readonly code: string; readonly isCommand: boolean } => {
  try {
    const input: unknown = JSON.parse(text);
    const command = typeof input === 'object' && input !== null && 'command' in input ? input.command : null;
    if (typeof command === 'string') return { code: command, isCommand: true };
    return { code: JSON.stringify(input, null, 2), isCommand: false };
  } catch {
    return { code: text, isCommand: false };
  }
};
const languageOf = (code: string): string => (/^\s*[[{]/.test(code) ? 'json' : '');

const Cut = (props: { text: TurnStepText }) => {
  const { t, format } = useText();
  return (
    <Show when={props.text.shownBytes < props.text.totalBytes}>
      <p class="step-note">
        {t('chat.steps.io.cut', {
          shown: format.fileSize(props.text.shownBytes),
          total: format.fileSize(props.text.totalBytes),
        })}
      </p>
    </Show>
  );
};

const StepInput = (props: { step: ToolStep; input: TurnStepText }) => {
  const { t } = useText();
  const input = () => {
    const { code, isCommand } = readableInput(props.input.text);
    return { code, isCommand: isCommand || props.step.action === 'command' };
  };
  const changes = () => (props.step.action === 'edit' ? changesOfPatch(props.input.text) : null);
  return (
    <Show
      when={props.step.action !== 'read' && props.step.action !== 'search'}
      fallback={<Show when={props.step.target}>{(target) => <code class="step-target">{target()}</code>}</Show>}
    >
      <Show when={input().code !== ''}>
        <Show
          when={changes()}
          fallback={
            <CodeBlock
              code={input().code}
              language={input().isCommand ? 'shell' : languageOf(input().code)}
              title={t(input().isCommand ? 'chat.steps.io.command' : 'chat.steps.io.input')}
            />
          }
        >
          {(files) => <FileChanges changes={files()} />}
        </Show>
        <Cut text={props.input} />
      </Show>
    </Show>
  );
};

const StepOutput = (props: { output: TurnStepText }) => {
  const { t } = useText();
  return (
    <Show when={props.output.text !== ''} fallback={<p class="step-note">{t('chat.steps.io.noOutput')}</p>}>
      <CodeBlock code={props.output.text} language={languageOf(props.output.text)} title={t('chat.steps.io.output')} />
      <Cut text={props.output} />
    </Show>
  );
};

const StepFacts = (props: { step: ToolStep; toolName: string; exitCode: number | null }) => {
  const { t, format } = useText();
  const duration = useDuration();
  const facts = () => {
    const { status, durationMs, endedAt } = props.step;
    return [
      props.toolName,
      status !== 'running' && durationMs !== undefined && t('chat.steps.io.metaDuration', { duration: duration(durationMs) }),
      props.exitCode !== null && t('chat.steps.io.metaExit', { code: format.number(props.exitCode) }),
      endedAt !== undefined && format.date(endedAt, { hour: '2-digit', minute: '2-digit', second: '2-digit' }),
    ].filter(Boolean);
  };
  return (
    <p class="step-note">
      <Show when={props.step.status === 'failed'}>
        <span class="step-failed">{t('chat.steps.result.failed')}</span>{' '}
      </Show>
      {facts().join(' · ')}
    </p>
  );
};

/** What a tool was given and what it answered, as far as the host keeps it. */
export const StepDetail = (props: { step: ToolStep; read: ReadStepDetail }) => {
  const { t, errorMessage } = useText();
  // A running step is asked for again once it has ended.
  const [detail] = createResource(
    () => `${props.step.id} ${props.step.status}`,
    () => props.read(props.step.id),
  );
  const texts = () => {
    const read = detail.error ? undefined : detail();
    return read?.state === 'ready' || read?.state === 'partial' ? read : undefined;
  };
  const facts = () => {
    const read = detail.error ? undefined : detail();
    return read && 'toolName' in read ? read : undefined;
  };
  const absence = () => {
    const read = detail.error ? undefined : detail();
    if (read?.state === 'remote') return t('chat.steps.io.notKept.remote');
    return read?.state === 'meta' || read?.state === 'not-saved' ? t(`chat.steps.io.notKept.${read.reason}`) : undefined;
  };
  return (
    <div class="step-detail">
      <Switch>
        <Match when={detail.error}>
          <p class="step-note" role="alert">
            {errorMessage(detail.error, t('chat.steps.io.failed'))}
          </p>
        </Match>
        <Match when={detail.loading}>
          <Spinner size="sm" />
        </Match>
      </Switch>
      <Show when={facts()}>
        {(read) => <StepFacts step={props.step} toolName={read().toolName} exitCode={read().exitCode} />}
      </Show>
      <Show when={texts()?.input}>{(input) => <StepInput step={props.step} input={input()} />}</Show>
      <Show when={texts()?.output}>{(output) => <StepOutput output={output()} />}</Show>
      <Show when={absence()}>{(reason) => <p class="step-note">{reason()}</p>}</Show>
    </div>
  );
};
