import { MessageCircleIcon } from '@tevu/ui/icon.tsx';
import { AgentsPage } from './agents-page.tsx';
import type { WindowPage } from './pages/window-pages.ts';
import { AGENTS_PAGE } from './window-page-context.tsx';

export default {
  id: AGENTS_PAGE,
  order: 20,
  title: 'sidebar.view.agents',
  icon: MessageCircleIcon,
  place: 'list',
  // The first thing that the window shows: it comes with the window.
  content: AgentsPage,
} satisfies WindowPage;
