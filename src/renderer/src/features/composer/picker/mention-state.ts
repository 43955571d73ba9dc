/*
 * Keeps the mention at the cursor and the index of the active row, and derives the options from
 * the mention and what is offered. The field calls follow after a change and hands its keys to
 * takesKey first. Choosing an option closes the picker and replaces the mention in the text.
 */
import { serializeAttachmentReference, serializeChatTagReference } from '@tevu/contracts/message-markers';
import { type Accessor, createMemo, createSignal } from 'solid-js';
import type { TextEditor } from '../editor/text-editor.ts';
import { isSameMention, type Mention, mentionAt } from './mention.ts';
import { type Mentionable, type MentionOption, mentionOptions } from './mention-options.ts';

/** A person's name stays plain text. */
const textOf = (option: MentionOption): string => {
  switch (option.type) {
    case 'person':
      return `@${option.person.nick}`;
    case 'agent':
      return serializeChatTagReference('agent', option.agent.name, option.agent.id);
    case 'skill':
      return serializeChatTagReference('skill', option.skill.name, option.skill.skillId);
    case 'mcp':
      return serializeChatTagReference('mcp', option.server.name, option.server.id);
    case 'attachment':
      return serializeAttachmentReference(option.attachment.name, option.attachment.id);
  }
};

/** The picker of a field: open while the cursor stands behind a trigger and words that may mean something. */
export const createMentionState = (editor: Accessor<TextEditor>, offered: Accessor<Mentionable>) => {
  const [mention, setMention] = createSignal<Mention | null>(null, { equals: isSameMention });
  const [active, setActive] = createSignal(0);
  const options = createMemo((): readonly MentionOption[] => {
    const open = mention();
    return open ? mentionOptions(open, offered()) : [];
  });

  const close = (): void => void setMention(null);
  const choose = (option: MentionOption): void => {
    // Read before close, which clears the mention and with it the range to replace.
    const open = mention();
    close();
    if (open) editor().edit({ start: open.start, end: open.end, text: `${textOf(option)} ` });
  };

  return {
    options,
    active,
    close,
    choose,
    /** The text or the cursor changed. */
    follow: (): void => {
      const { range, text, isComposing } = editor();
      const next = range.start === range.end && !isComposing ? mentionAt(text, range.end) : null;
      // The same mention keeps the active row. Another one starts again at the first, since the
      // old index belonged to other options.
      if (isSameMention(next, mention())) return;
      setActive(0);
      setMention(next);
    },
    /** Whether the picker took the key. */
    takesKey: (event: KeyboardEvent): boolean => {
      const shown = options();
      const option = shown[active()];
      // With no option to show, or with a modifier held, the key stays with the field.
      if (!option || event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) return false;
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      // Adding the length keeps the index from going below zero. Of three rows, up from 0 gives (0
      // - 1 + 3) % 3 = 2, and down from 2 gives 0.
      if (step !== undefined) setActive((index) => (index + step + shown.length) % shown.length);
      else if (event.key === 'Enter' || event.key === 'Tab') choose(option);
      else if (event.key === 'Escape') close();
      else return false;
      return true;
    },
  };
};
