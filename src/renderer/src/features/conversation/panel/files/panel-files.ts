import { type Accessor, createSignal } from 'solid-js';
import type { ChatFile } from '../../content/files/chat-files.ts';

/** The folder in which the agent works. */
const WORKSPACE: ChatFile = { kind: 'workspace', path: './' };

export interface PanelFiles {
  readonly file: Accessor<ChatFile>;
  readonly open: (file: ChatFile) => void;
  /** To what was open before; null at the beginning. */
  readonly back: Accessor<(() => void) | null>;
}

const chats = new Map<string, PanelFiles>();

/** What the files pane of a chat shows, and the way there. `owner`: the key of the chat. */
export const panelFilesOf = (owner: string): PanelFiles => {
  const known = chats.get(owner);
  if (known) return known;
  const [way, setWay] = createSignal<readonly ChatFile[]>([WORKSPACE]);
  const files: PanelFiles = {
    file: () => way().at(-1) ?? WORKSPACE,
    open: (file) => void setWay((before) => [...before, file]),
    back: () => (way().length > 1 ? () => void setWay((before) => before.slice(0, -1)) : null),
  };
  chats.set(owner, files);
  return files;
};
