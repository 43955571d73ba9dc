/** More marks than any language puts on one letter. Whoever fits thousands of them to each other stands still for a minute. */
const PILE = /(\p{M}{16})\p{M}+/gu;

/** The text with no more marks on a letter than can be read. A text that grows only ever grows here too. */
export const withoutMarkPiles = (text: string): string => text.replace(PILE, '$1');
