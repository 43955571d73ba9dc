/*
 * Draws a marker of the composer as a chip, or as words where no chip fits. Tag tries the marker
 * as an attachment first and as a chat tag second, and shows it unchanged if it is neither.
 * Attachments, agents and skills are looked up by id in the drawing, while the name in the marker
 * serves for those not found. A still drawing keeps the chips but gives them no handlers.
 */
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
import { addMoreWords } from '../references/more-words.ts';
import { ReferenceChip } from '../references/reference-chip.tsx';
import type { Drawing } from './drawing.ts';
import { drawWords } from './plain-words.tsx';

/** What was tagged and is no longer there keeps its name. */
const Gone = (props: { name: string }) => {
  const { t } = useText();
  return (
    <span
      ref={(name) => addMoreWords(name, () => t('chat.reference.unavailable', { name: props.name }))}
      class="tevu-message-gone"
    >
      {props.name}
    </span>
  );
};

/**
 * The attachment's own name goes before the one in the marker. Without a match the bare name is
 * left, not Gone as for agents and skills.
 */
const drawAttachment = ({ id, name }: AttachmentReference, on: Drawing): JSX.Element => {
  const file = on.attachments.find((attachment) => attachment.id === id);
  return file ? <AttachmentChip name={file.name} onOpen={on.isStill ? undefined : () => on.openAttachment(file)} /> : name;
};

const drawTag = ({ kind, id, name }: ChatTagReference, on: Drawing): JSX.Element => {
  const { scope } = on;
  /** Where nobody knows the skills, the tag is all that there is. */
  const skillName = () =>
    scope.skills ? scope.skills.find(({ skillId, state }) => skillId === id && state !== 'needs-repair')?.name : name;
  switch (kind) {
    // The chip shows the name that the agent has in the scope, which may differ from the one in
    // the marker.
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
    // A skill that is missing from a known list or has the state 'needs-repair' gives no name, and
    // so is drawn as Gone.
    case 'skill':
      return (
        <Show when={skillName()} fallback={<Gone name={name} />}>
          {(known) => <ReferenceChip kind="skill" name={known()} icon={<SparklesIcon size="sm" />} />}
        </Show>
      );
    // Nothing is looked up here, so this chip never turns into Gone.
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
    // The '@' in front makes `drawWords` split the text, so the name can still become a chip if it
    // matches something; in a still drawing it stays plain.
    case 'friend':
      return drawWords(`@${name}`, on);
  }
};

/** A marker of the composer, drawn as what it names. */
export const Tag = ({ marker, on }: { marker: string; on: Drawing }) => {
  // Only the first reference in the marker counts. Both properties are read once, so another
  // marker needs a new Tag.
  const [file] = attachmentReferences(marker);
  if (file) return drawAttachment(file, on);
  const [tag] = chatTagReferences(marker);
  return tag ? drawTag(tag, on) : marker;
};
