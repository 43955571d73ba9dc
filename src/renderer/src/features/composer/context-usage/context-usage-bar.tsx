/*
 * Draws how much of the chat's window is taken as one bar, with a list of token counts below it.
 * Bar and list read the same filtered rows, so a part of the bar has its row in the list. Without
 * usable categories the bar shows one plain filled part and the list is left out.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import { type ContextUsage, usedShare } from './context-usage.ts';
import './context-usage-bar.css';

type Category = NonNullable<ContextUsage['categories']>[number]['category'];
/**
 * `satisfies` makes a category without a message key a type error, while `as const` keeps the
 * exact keys for `t`.
 */
const NAMES = {
  system: 'composer.context.category.system',
  tools: 'composer.context.category.tools',
  mcp: 'composer.context.category.mcp',
  agents: 'composer.context.category.agents',
  memory: 'composer.context.category.memory',
  skills: 'composer.context.category.skills',
  messages: 'composer.context.category.messages',
  other: 'composer.context.category.other',
} as const satisfies Record<Category, MessageKey>;

/** What fills an agent's memory of the chat, as parts of a bar, and from where on the chat shortens itself. */
export const ContextUsageBar = (props: { usage: ContextUsage }) => {
  const { t, format } = useText();
  const rows = () => (props.usage.categories ?? []).filter(({ tokens }) => tokens > 0);
  // Never zero where it divides: the parts are drawn only for rows, and each row has more than 0
  // tokens.
  const total = () => rows().reduce((sum, { tokens }) => sum + tokens, 0);
  const share = () => usedShare(props.usage);
  // The `flex-grow` weights add up to 1. With a share of 0.4 and rows of 3000 and 1000 tokens, the
  // parts get 0.3 and 0.1, and the free space 0.6.
  return (
    <div class="context-usage">
      <div class="context-usage-bar" aria-hidden="true">
        <For each={rows()} fallback={<span data-category="messages" style={{ 'flex-grow': share() }} />}>
          {({ category, tokens }) => <span data-category={category} style={{ 'flex-grow': (share() * tokens) / total() }} />}
        </For>
        <span class="context-usage-free" style={{ 'flex-grow': 1 - share() }} />
        <Show when={props.usage.autoCompactAt}>{(at) => <i style={{ left: `${at() * 100}%` }} />}</Show>
      </div>
      <Show when={rows().length > 0}>
        <dl class="context-usage-rows">
          <For each={rows()}>
            {({ category, tokens }) => (
              <div data-category={category}>
                <dt>{t(NAMES[category])}</dt>
                <dd>{format.compact(tokens)}</dd>
              </div>
            )}
          </For>
        </dl>
      </Show>
    </div>
  );
};
