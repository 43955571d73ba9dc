import { FolderIcon } from '@tevu/ui/icon.tsx';
import type { SidePane } from '../side-panes.ts';
import { FilesPane } from './files-pane.tsx';

export default {
  id: 'files',
  order: 30,
  title: 'conversation.sidePanel.pane.files',
  icon: FolderIcon,
  content: FilesPane,
} satisfies SidePane;
