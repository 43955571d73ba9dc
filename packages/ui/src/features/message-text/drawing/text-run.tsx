/*
 * Draws a run of words part by part, each in the place that its position gives it. A part of plain
 * text stays text, the last one is handed to GrowingText while the run is open, and any other kind
 * goes to `drawPart`. A still drawing has a single text part and therefore no chips.
 */
import { createMemo, Index, type JSX, Show } from 'solid-js';
import { AttachmentChip, FileChip } from '../files/file-chip.tsx';
import { ReferenceChip } from '../references/reference-chip.tsx';
import { keepTextParts, type TextPart, textParts } from '../references/text-parts.ts';
import type { Drawing } from './drawing.ts';
import { GrowingText } from './growing-text.tsx';
import { MessageLink } from './message-link.tsx';

/**
 * TextRun comes here only for parts that are not text; the 'text' case lets the switch cover the
 * whole union, so that each kind returns something.
 */
const drawPart = (part: TextPart, on: Drawing): JSX.Element => {
  const { scope } = on;
  switch (part.kind) {
    case 'text':
      return part.text;
    case 'agent': {
      // Without `onSelectAgent` in the scope the chip gets undefined instead of a handler that
      // would do nothing.
      const { id, name } = part.agent;
      return (
        <ReferenceChip
          kind="agent"
          name={name}
          icon={scope.agentFace?.(id)}
          onClick={scope.onSelectAgent && (() => scope.onSelectAgent?.(id))}
        />
      );
    }
    case 'attachment':
      return <AttachmentChip name={part.text} onOpen={() => on.openAttachment(part.attachment)} />;
    case 'shared-file':
      return <FileChip target={{ kind: 'shared', path: part.path }} />;
    case 'link':
      return (
        <MessageLink address={part.url} on={on}>
          {part.text}
        </MessageLink>
      );
    // Only the number stands in the text. The label goes along as the title, which MessageLink
    // uses in place of the address.
    case 'citation':
      return (
        <MessageLink address={part.citation.url} title={part.citation.label} class="tevu-message-citation" on={on}>
          {part.citation.number}
        </MessageLink>
      );
  }
};

interface TextRunProps {
  readonly text: string;
  /**
   * Concerns the end of the run only: parts before the last are drawn as finished even while this
   * is true.
   */
  readonly isOpen: boolean;
  readonly isMarkdown: boolean;
  readonly on: Drawing;
}

/** Plain words, with chips in place of what they name. */
export const TextRun = (props: TextRunProps) => {
  const parts = createMemo<readonly TextPart[]>((before) => {
    const { on, text } = props;
    return on.isStill ? [{ kind: 'text', text }] : keepTextParts(before, textParts(text, on.references(), props.isMarkdown));
  });
  // Asks for the length anew each time, so the role moves on as parts come: of three parts index 2
  // is the last, and when a fourth arrives, index 2 becomes plain text and index 3 may grow.
  const isLast = (index: number) => index === parts().length - 1;
  return (
    <Index each={parts()}>
      {(part, index) => (
        <Show when={part().kind === 'text'} fallback={drawPart(part(), props.on)}>
          <Show when={props.isOpen && isLast(index)} fallback={part().text}>
            <GrowingText text={part().text} />
          </Show>
        </Show>
      )}
    </Index>
  );
};
