import { For, Index, type JSX, Show } from 'solid-js';
import { CopyButton } from '../../../copy-button.tsx';
import { cx } from '../../../cx.ts';
import { useText } from '../../../text.tsx';
import { toast } from '../../../toast.tsx';
import './code-block.css';
import type { CodeLine, CodeToken } from './code-lines.ts';
import { createHighlightedLines } from './highlighter.ts';
import { codeLanguageLabel } from './languages.ts';
import { hasRedactionMark, splitRedacted } from './redaction-marks.ts';

export interface CodeBlockProps {
  readonly code: string;
  /** As written behind the fence; may be empty. */
  readonly language: string;
  /** Stands in the header in place of the language: the name of a file, or what a step took in. */
  readonly title?: string | undefined;
  /** The code still grows. */
  readonly streaming?: boolean | undefined;
  /** Controls before and after the button that copies. */
  readonly actions?: JSX.Element;
  readonly trailingActions?: JSX.Element;
  /** Drawn in place of the code. */
  readonly body?: JSX.Element;
  readonly class?: string | undefined;
  readonly ref?: ((element: HTMLElement) => void) | undefined;
}

/** A piece of code, where a secret that was taken out stands out. */
const tokensOf = ({ text, tokens }: CodeLine): readonly CodeToken[] => {
  if (!hasRedactionMark(text)) return tokens ?? [{ text }];
  // The highlighter may have cut a mark in two, so such a line is plain.
  const { parts, marks } = splitRedacted(text);
  return parts.flatMap((part, index): readonly CodeToken[] => {
    const mark = marks[index];
    return mark === undefined ? [{ text: part }] : [{ text: part }, { text: mark, kind: 'redacted' }];
  });
};

const Line = (props: { line: CodeLine }) => (
  <For each={tokensOf(props.line)}>{({ text, kind }) => (kind === undefined ? text : <span data-code={kind}>{text}</span>)}</For>
);

/** The coloured lines of a code, alone. */
export const CodeLines = (props: { code: string; language: string }) => {
  const lines = createHighlightedLines(
    () => props.code,
    () => props.language,
  );
  return (
    <code>
      <Index each={lines()}>
        {(line, index) => (
          <>
            {index > 0 && '\n'}
            <Line line={line()} />
          </>
        )}
      </Index>
    </code>
  );
};

export const CodeBlock = (props: CodeBlockProps) => {
  const text = useText();
  const copyFailed = (error: unknown) => toast.error(text.errorMessage(error, text.t('app.clipboard.copyFailed')));
  return (
    <figure ref={props.ref} class={cx('tevu-code-block', props.class)} data-writing={props.streaming ? '' : undefined}>
      <figcaption>
        <span class="tevu-code-title">{props.title ?? codeLanguageLabel(props.language, text)}</span>
        {props.actions}
        <CopyButton
          iconOnly
          size="icon-xs"
          value={props.code}
          label={text.t('chat.code.copy')}
          copiedLabel={text.t('chat.code.copied')}
          onCopyError={copyFailed}
        />
        {props.trailingActions}
      </figcaption>
      <Show
        when={props.body}
        fallback={
          <pre>
            <CodeLines code={props.code} language={props.language} />
          </pre>
        }
      >
        {props.body}
      </Show>
    </figure>
  );
};

/** A fence in a chat between people: the code and a button that copies it. */
export const CompactCodeBlock = (props: { code: string }) => {
  const { t } = useText();
  return (
    <div class="tevu-code-block" data-compact="">
      <pre>
        <code>{props.code}</code>
      </pre>
      <CopyButton iconOnly size="icon-xs" value={props.code} label={t('chat.code.copy')} copiedLabel={t('chat.code.copied')} />
    </div>
  );
};
