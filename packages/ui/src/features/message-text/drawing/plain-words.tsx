/*
 * Puts chips and links in place of what words name. `drawWords` takes finished words and
 * GrowingWords those still being written; both split the text with `partsOf` and draw the pieces
 * with `drawPart`, unless `mayRefer` finds that there is nothing to look for. A new kind of
 * reference must therefore be known to `mayRefer` too, or Markdown text would pass it by.
 */
import { createMemo, For, type JSX, Show } from 'solid-js';
import { AttachmentChip, FileChip } from '../files/file-chip.tsx';
import { ReferenceChip } from '../references/reference-chip.tsx';
import { keepTextParts, type TextPart, textParts } from '../references/text-parts.ts';
import type { Drawing } from './drawing.ts';
import { GrowingText } from './growing-text.tsx';
import { MessageLink } from './message-link.tsx';

/**
 * Reads the part once and does not follow it, so a changed part has to come as a new object for
 * For to draw it again.
 */
const drawPart = (part: TextPart, on: Drawing): JSX.Element => {
  const { scope } = on;
  switch (part.kind) {
    case 'text':
      return part.text;
    case 'agent': {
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
    case 'citation':
      return (
        <MessageLink address={part.citation.url} title={part.citation.label} class="tevu-message-citation" on={on}>
          {part.citation.number}
        </MessageLink>
      );
  }
};

/**
 * A scope without agents counts as one with an empty list.
 */
const partsOf = (text: string, { scope, attachments, citations }: Drawing, isMarkdown: boolean): readonly TextPart[] =>
  textParts(text, { agents: scope.agents ?? [], attachments, citations }, isMarkdown);

/** Most words name nothing, and are one plain text. */
const mayRefer = (text: string, { attachments, citations }: Drawing): boolean =>
  attachments.length > 0 || citations.length > 0 || text.includes('@') || text.includes('Shared');

/** Finished words, with chips in place of what they name. */
export const drawWords = (text: string, on: Drawing, isMarkdown = true): JSX.Element => {
  // The shortcut holds for Markdown only; other text is split whatever it contains. Without
  // attachments or citations, 'hello' comes back as it is, while a text with an '@' is split even
  // if it turns out to name nobody.
  if (on.isStill || (isMarkdown && !mayRefer(text, on))) return text;
  const parts = createMemo(() => partsOf(text, on, isMarkdown));
  return <For each={parts()}>{(part) => drawPart(part, on)}</For>;
};

/** Words that an agent is writing. */
export const GrowingWords = (props: { text: string; on: Drawing }) => {
  // The earlier parts go into `keepTextParts`, so that parts it hands back are the same objects
  // and For leaves their chips alone. The plain branch makes a new object each time, which costs
  // nothing: its text is read as a string by `last` and never reaches For.
  const parts = createMemo<readonly TextPart[]>((before) =>
    props.on.isStill || !mayRefer(props.text, props.on)
      ? [{ kind: 'text', text: props.text }]
      : keepTextParts(before, partsOf(props.text, props.on, true)),
  );
  // Of the parts text, agent, text, For draws the first two and GrowingText the third. If a chip
  // stands at the end, this is undefined and For draws them all.
  const last = () => {
    const part = parts().at(-1);
    return part?.kind === 'text' ? part.text : undefined;
  };
  return (
    <>
      <For each={last() === undefined ? parts() : parts().slice(0, -1)}>{(part) => drawPart(part, props.on)}</For>
      <Show when={last()}>{(text) => <GrowingText text={text()} />}</Show>
    </>
  );
};
