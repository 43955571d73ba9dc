/*
 * Draws the options as a listbox and reports a click through onChoose. For each option, lookOf
 * picks the icon and the words, and headingOf decides whether a section heading goes before it.
 * The active row is set from outside through the props, and an effect keeps it in view. A press of
 * the mouse does not move the focus, so the field goes on receiving the keys.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { AttachmentReferenceVisual } from '@tevu/ui/features/message-text/files/attachment-reference-visual.tsx';
import { fileReferenceTone } from '@tevu/ui/features/message-text/files/file-references.ts';
import { PlugIcon, SparklesIcon, UserIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, For, type JSX, Show } from 'solid-js';
import type { MentionOption } from './mention-options.ts';
import './mention-picker.css';

interface MentionPickerProps {
  /**
   * Also the stem of the ids of the rows: with 'picker', the third row is 'picker-2'.
   */
  readonly id: string;
  readonly options: readonly MentionOption[];
  /**
   * An index into options, from zero. If no row has it, none is marked as selected and nothing
   * scrolls.
   */
  readonly active: number;
  /** Where people are offered, too, a word says who is what. */
  readonly hasHeadings?: boolean;
  readonly onChoose: (option: MentionOption) => void;
}

interface OptionLook {
  readonly icon: JSX.Element;
  readonly name: string;
  readonly description: string;
  readonly kind: string;
}

/**
 * The types that can get a heading, which are those behind an at sign. Skills and servers are
 * missing on purpose of the lookup in headingOf, which gives them none.
 */
const SECTIONS = {
  person: 'composer.picker.section.people',
  agent: 'composer.picker.section.agents',
  attachment: 'composer.picker.section.files',
} as const satisfies Partial<Record<MentionOption['type'], MessageKey>>;

/** What an at sign or a dollar sign may mean, above the field. The keys stay with the field. */
export const MentionPicker = (props: MentionPickerProps) => {
  const { t, format } = useText();

  const lookOf = (option: MentionOption): OptionLook => {
    switch (option.type) {
      case 'person': {
        const { nick, displayName, description } = option.person;
        // An empty display name gives way to the nick, and a description of mere spaces to the
        // nick with its at sign.
        return {
          icon: <UserIcon />,
          name: displayName || nick,
          description: description?.trim() || `@${nick}`,
          kind: t('composer.picker.badge.person'),
        };
      }
      case 'agent': {
        const { name, description, title } = option.agent;
        return {
          icon: <AgentAvatar agent={option.agent} />,
          name,
          description: description.trim() || title.trim(),
          kind: t('composer.picker.badge.agent'),
        };
      }
      case 'attachment': {
        const { name, size } = option.attachment;
        return {
          icon: (
            <span data-file-tone={fileReferenceTone(name)}>
              <AttachmentReferenceVisual name={name} />
            </span>
          ),
          name,
          description: format.fileSize(size),
          kind: t('composer.picker.badge.file'),
        };
      }
      case 'skill': {
        const { name, description = '', origin } = option.skill;
        // Maps the origin to the last part of a message key: 'local' leads to
        // 'composer.picker.badge.custom'. A skill without an origin is shown as one from the
        // marketplace.
        const kind = { local: 'custom', managed: 'system', workspace: 'workspace', marketplace: 'marketplace' } as const;
        return {
          icon: <SparklesIcon />,
          name,
          description,
          kind: t(`composer.picker.badge.${kind[origin ?? 'marketplace']}`),
        };
      }
      case 'mcp':
        return { icon: <PlugIcon />, name: option.server.name, description: '', kind: 'MCP' };
    }
  };

  // A heading stands where the type differs from that of the option before. For person, person,
  // agent it appears at 0 and 2. This needs options grouped by type, as mentionOptions returns
  // them; mixed types would repeat their headings.
  const headingOf = (index: number): string | undefined => {
    const type = props.options[index]?.type;
    if (!props.hasHeadings || type === undefined || !(type in SECTIONS) || props.options[index - 1]?.type === type)
      return undefined;
    return t(SECTIONS[type as keyof typeof SECTIONS]);
  };

  let list!: HTMLDivElement;
  // Looks for rows by their role, because headings are children of the list too and would shift
  // the index. With 'nearest', a row that is already in full view does not move.
  createEffect(() => list.querySelectorAll('[role="option"]')[props.active]?.scrollIntoView({ block: 'nearest' }));

  return (
    <div ref={list} id={props.id} class="mention-picker" role="listbox" aria-label={t('composer.picker.label')}>
      <For each={props.options}>
        {(option, index) => {
          // Worked out once for a row, as For runs this callback once for each option object.
          // mentionOptions makes new objects each time, so new results get new rows.
          const look = lookOf(option);
          return (
            <>
              <Show when={headingOf(index())}>{(heading) => <div class="mention-heading">{heading()}</div>}</Show>
              {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field, which keeps the focus, takes the keys. */}
              <div
                id={`${props.id}-${index()}`}
                class="mention-option"
                role="option"
                tabindex={-1}
                aria-selected={index() === props.active}
                data-sound-select=""
                // The field keeps the focus.
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => props.onChoose(option)}
              >
                <span class="mention-option-icon">{look.icon}</span>
                <span class="mention-option-name">{look.name}</span>
                <span class="mention-option-description">{look.description}</span>
                <span class="mention-option-kind">{look.kind}</span>
              </div>
            </>
          );
        }}
      </For>
    </div>
  );
};
