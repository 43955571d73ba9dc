/*
 * Picks the card component by the type of the spec and hands all props through. The satisfies
 * clause checks each entry against the spec of its own type, so a new type without a card does not
 * compile. The cast is needed because TypeScript cannot tie the looked-up component to the
 * matching spec.
 */
import type { UiBlockSpec } from '@tevu/contracts/ui-blocks';
import type { Component } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import type { UiBlockProps } from './block-props.ts';
import { UiChoiceBlock } from './ui-choice-block.tsx';
import { UiConfirmBlock } from './ui-confirm-block.tsx';
import { UiFormBlock } from './ui-form-block.tsx';
import { UiQuickReplies } from './ui-quick-replies.tsx';

const CARDS = {
  confirm: UiConfirmBlock,
  choice: UiChoiceBlock,
  quick_replies: UiQuickReplies,
  form: UiFormBlock,
} satisfies { readonly [Type in UiBlockSpec['type']]: Component<UiBlockProps<Extract<UiBlockSpec, { type: Type }>>> };

/** A card that an agent has made, open or answered. */
export const UiBlockingBlock = (props: UiBlockProps) => (
  <Dynamic component={CARDS[props.spec.type] as Component<UiBlockProps>} {...props} />
);
