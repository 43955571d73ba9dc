import type { ChatVisualTheme } from '@tevu/contracts/chat-visuals';
import { documentColorScheme } from '../../../document-color-scheme.ts';

/** What agents' pages may draw with, under names that last. */
const tokens: Readonly<Record<string, string>> = {
  '--background': '--tevu-bg-canvas',
  '--surface': '--tevu-bg-surface',
  '--text': '--tevu-text-readable',
  '--text-muted': '--tevu-text-muted',
  '--border': '--tevu-border-strong',
  '--accent': '--tevu-accent-text',
  '--font': '--tevu-font-sans',
};

/** The colours of the application, for a page that shares none of its styles. */
export const pageTheme = (): ChatVisualTheme => {
  const appearance = documentColorScheme();
  const style = getComputedStyle(document.documentElement);
  return {
    appearance,
    theme: Object.fromEntries(Object.entries(tokens).map(([name, token]) => [name, style.getPropertyValue(token).trim()])),
  };
};
