import {
  type AttachmentReference,
  attachmentReferences,
  type ChatTagReference,
  chatTagReferences,
} from '@tevu/contracts/message-markers';
import { type JSX, Show } from 'solid-js';
import { PlugIcon, QuoteIcon, SparklesIcon } from '../../../icon.tsx';
import { useText } from '../../../text.tsx';
import { AttachmentChip } from '../files/file-chip.tsx';
import { ReferenceChip } from '../references/reference-chip.tsx';
import type { Drawing } from './drawing.ts';
import { TextRun } from './text-run.tsx';

/** What was tagged and is no longer there keeps its name. */
const Gone = (props: { name: string }) => {
  const { t } = useText();
  return (
    <span class="tevu-message-gone" title={t('chat.reference.unavailable', { name: props.name })}>
      {props.name}
    </span>
  );
};

const AttachmentTag = (props: { tag: AttachmentReference; on: Drawing }) => (
  <Show when={props.on.references().attachments.find(({ id }) => id === props.tag.id)} fallback={props.tag.name}>
    {(file) => (
      <AttachmentChip name={file().name} onOpen={props.on.isStill ? undefined : () => props.on.openAttachment(file())} />
    )}
  </Show>
);

const drawTag = ({ kind, id, name }: ChatTagReference, on: Drawing): JSX.Element => {
  const { scope } = on;
  switch (kind) {
    case 'agent':
      return (
        <Show when={scope.agents?.find((agent) => agent.id === id)} fallback={<Gone name={name} />}>
          {(agent) => (
            <ReferenceChip
              kind="agent"
              name={agent().name}
              icon={scope.agentFace?.(id)}
              onClick={on.isStill || !scope.onSelectAgent ? undefined : () => scope.onSelectAgent?.(id)}
            />
          )}
        </Show>
      );
    case 'skill':
      return (
        <Show
          when={scope.skills?.find((skill) => skill.skillId === id && skill.state !== 'needs-repair')}
          fallback={<Gone name={name} />}
        >
          {(skill) => <ReferenceChip kind="skill" name={skill().name} icon={<SparklesIcon size="sm" />} />}
        </Show>
      );
    case 'mcp':
      return <ReferenceChip kind="mcp" name={name} icon={<PlugIcon size="sm" />} />;
    case 'quote':
      return (
        <ReferenceChip
          kind="quote"
          name={name}
          icon={<QuoteIcon size="sm" />}
          onClick={on.isStill || !scope.onOpenQuote ? undefined : () => scope.onOpenQuote?.(id, name)}
        />
      );
    case 'friend':
      return <TextRun text={`@${name}`} isOpen={false} isMarkdown on={on} />;
  }
};

/** A marker of the composer, drawn as what it names. */
export const Tag = ({ marker, on }: { marker: string; on: Drawing }) => {
  const [file] = attachmentReferences(marker);
  if (file) return <AttachmentTag tag={file} on={on} />;
  const [tag] = chatTagReferences(marker);
  return tag ? drawTag(tag, on) : marker;
};
