/*
 * Draws one inline marker of the draft as a chip or button among the words. The marker's kind
 * picks the look; files, agents, skills and servers are looked up by id in what is offered, while
 * a quote needs just the name it carries. An agent, skill or server that is not found falls back
 * to its written name with a title that says so. The lookups are functions, so Solid runs them
 * again in the JSX when the props change.
 */
import type { InlineMarker } from '@tevu/contracts/message-markers';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { AttachmentReferenceVisual } from '@tevu/ui/features/message-text/files/attachment-reference-visual.tsx';
import { fileReferenceTone } from '@tevu/ui/features/message-text/files/file-references.ts';
import { ReferenceChip, referenceChipClasses } from '@tevu/ui/features/message-text/references/reference-chip.tsx';
import { PlugIcon, QuoteIcon, SparklesIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, Match, Show, Switch } from 'solid-js';
import { isSkillAvailable, type Mentionable } from '../picker/mention-options.ts';
import './draft-token.css';

interface DraftTokenProps {
  /**
   * Its id drives the lookup; its name is shown when the lookup finds nothing.
   */
  readonly marker: InlineMarker;
  /** What is there now. The token of anything else stays as it was written, and says that it is gone. */
  readonly offered: Mentionable;
}

/**
 * `kind` completes the text key: "Mcp" reads `composer.token.unavailableMcp`, so a new kind needs
 * a text under such a key.
 */
const Gone = (props: { kind: 'Agent' | 'Skill' | 'Mcp'; name: string }) => {
  const { t } = useText();
  return (
    <span class="composer-tag-unavailable" title={t(`composer.token.unavailable${props.kind}`, { name: props.name })}>
      {props.name}
    </span>
  );
};

/** A file of the draft, in the text. */
const FileToken = (props: DraftTokenProps): JSX.Element => {
  const { t, format } = useText();
  // Undefined when the file is not offered. Unlike the other kinds, the button then stays as it
  // is, without a size in its title and without a picture.
  const file = () => props.offered.attachments.find(({ id }) => id === props.marker.id);
  // Without an image that has a preview this is falsy, and `Show` draws the fallback made from the
  // name.
  const picture = () => (file()?.kind === 'image' ? file()?.previewUrl : null);
  return (
    <button
      type="button"
      class={`${referenceChipClasses.root} composer-file-reference`}
      data-file-tone={fileReferenceTone(props.marker.name)}
      title={`${props.marker.name}${file() ? ` · ${format.fileSize(file()?.size ?? 0)}` : ''}`}
      aria-label={t('composer.token.attachment', { name: props.marker.name })}
      aria-keyshortcuts="Backspace Delete"
    >
      <Show when={picture()} fallback={<AttachmentReferenceVisual name={props.marker.name} />}>
        {(address) => <img class="composer-file-reference-image" src={address()} alt="" draggable={false} />}
      </Show>
      <span class={referenceChipClasses.name}>{props.marker.name}</span>
    </button>
  );
};

/** What a marker of the draft names, as it stands among the words. */
export const DraftToken = (props: DraftTokenProps): JSX.Element => {
  // The chip shows the agent's current name, while the text of the draft keeps the one that was
  // written.
  const agent = () => props.offered.agents.find(({ id }) => id === props.marker.id);
  // A skill that is listed but not available counts as gone. Skills match by `skillId`, not by
  // `id`.
  const skill = () => props.offered.skills.find((known) => known.skillId === props.marker.id && isSkillAvailable(known));
  // A server that is switched off counts as gone, although it is still in the list.
  const server = () => props.offered.mcpServers.find(({ id, enabled }) => id === props.marker.id && enabled);
  // There is no fallback: a kind without a `Match`, such as "friend", would draw nothing.
  // `FieldContent` leaves that one as plain text.
  return (
    <Switch>
      <Match when={props.marker.kind === 'attachment'}>
        <FileToken {...props} />
      </Match>
      <Match when={props.marker.kind === 'quote'}>
        <ReferenceChip kind="quote" name={props.marker.name} icon={<QuoteIcon size="sm" />} class="composer-quote-token" />
      </Match>
      <Match when={props.marker.kind === 'agent'}>
        <Show when={agent()} fallback={<Gone kind="Agent" name={props.marker.name} />}>
          {(known) => <ReferenceChip kind="agent" name={known().name} icon={<AgentAvatar agent={known()} />} />}
        </Show>
      </Match>
      <Match when={props.marker.kind === 'skill'}>
        <Show when={skill()} fallback={<Gone kind="Skill" name={props.marker.name} />}>
          {(known) => <ReferenceChip kind="skill" name={known().name} icon={<SparklesIcon size="sm" />} />}
        </Show>
      </Match>
      <Match when={props.marker.kind === 'mcp'}>
        <Show when={server()} fallback={<Gone kind="Mcp" name={props.marker.name} />}>
          {(known) => <ReferenceChip kind="mcp" name={known().name} icon={<PlugIcon size="sm" />} />}
        </Show>
      </Match>
    </Switch>
  );
};
