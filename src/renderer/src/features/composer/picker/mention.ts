import { inlineMarkers } from '@tevu/contracts/message-markers';

/** Words behind an at sign or a dollar sign, for which the picker shows what they may mean. */
export interface Mention {
  readonly trigger: '@' | '$';
  readonly query: string;
  /** Of the trigger, in the text. */
  readonly start: number;
  readonly end: number;
}

const QUERY_LENGTH = 60;
const MENTION = new RegExp(String.raw`(?:^|[\s(])([@$])([^@$\n]{0,${QUERY_LENGTH}})$`);

/** The mention that ends at the cursor. Its trigger begins a word, and no token stands in it. */
export const mentionAt = (text: string, cursor: number): Mention | null => {
  const lineStart = text.lastIndexOf('\n', cursor - 1) + 1;
  const line = text.slice(lineStart, cursor);
  const token = inlineMarkers(line).at(-1);
  // A token before the trigger is no space.
  const words = token ? `x${line.slice(token.end)}` : line;
  const [, trigger, query = ''] = MENTION.exec(words) ?? [];
  if (trigger !== '@' && trigger !== '$') return null;
  return { trigger, query, start: cursor - query.length - 1, end: cursor };
};

export const isSameMention = (one: Mention | null, other: Mention | null): boolean =>
  one?.start === other?.start && one?.end === other?.end && one?.query === other?.query && one?.trigger === other?.trigger;
