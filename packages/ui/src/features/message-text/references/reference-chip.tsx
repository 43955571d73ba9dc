import type { ChatTagKind } from '@tevu/contracts/message-markers';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { type JSX, Show } from 'solid-js';
import { cx } from '../../../cx.ts';
import { useText } from '../../../text.tsx';
import { addMoreWords } from './more-words.ts';
import './reference-chip.css';

export type ReferenceKind = Exclude<ChatTagKind, 'friend'>;

/** The classes of a chip, for the tags of an editor, which no component draws. */
export const referenceChipClasses = {
  root: 'tevu-reference-chip',
  icon: 'tevu-reference-chip-icon',
  name: 'tevu-reference-chip-name',
} as const;

const kindNames: Readonly<Record<ReferenceKind, MessageKey>> = {
  agent: 'chat.reference.agent',
  skill: 'chat.reference.skill',
  mcp: 'chat.reference.mcp',
  quote: 'chat.reference.quote',
};
const openLabels: Readonly<Record<ReferenceKind, MessageKey>> = {
  agent: 'chat.reference.openAgent',
  skill: 'chat.reference.openSkill',
  mcp: 'chat.reference.openMcp',
  quote: 'chat.reference.openQuote',
};

export interface ReferenceChipProps {
  kind: ReferenceKind;
  name: string;
  /** A face or a glyph before the name. */
  icon?: JSX.Element;
  class?: string | undefined;
  /** Makes the chip a button. */
  onClick?: ((event: MouseEvent) => void) | undefined;
}

/** An agent, a skill, an MCP server or a quoted passage that words refer to. */
export const ReferenceChip = (props: ReferenceChipProps) => {
  const { t } = useText();
  const content = () => (
    <>
      <span class={referenceChipClasses.icon} aria-hidden="true">
        {props.icon}
      </span>
      <span class={referenceChipClasses.name}>{props.name}</span>
    </>
  );
  return (
    <Show
      when={props.onClick}
      fallback={
        <span
          ref={(chip) => addMoreWords(chip, () => props.name)}
          class={cx(referenceChipClasses.root, props.class)}
          data-kind={props.kind}
        >
          <span class="tevu-visually-hidden">{t(kindNames[props.kind])} </span>
          {content()}
        </span>
      }
    >
      <button
        ref={(chip) => addMoreWords(chip, () => props.name)}
        type="button"
        class={cx(referenceChipClasses.root, props.class)}
        data-kind={props.kind}
        data-sound-open=""
        aria-label={t(openLabels[props.kind], { name: props.name })}
        onClick={(event) => props.onClick?.(event)}
      >
        {content()}
      </button>
    </Show>
  );
};
