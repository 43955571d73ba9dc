import { lazy } from 'solid-js';

/** A chat is most of what the page can draw: the window shows itself before that has arrived. */
export const OpenChat = lazy(async () => ({
  default: (await import('../conversation/timeline/conversation-view.tsx')).ConversationView,
}));
