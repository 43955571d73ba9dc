import { type Accessor, createSignal } from 'solid-js';
import type { ChatFile } from '../content/files/chat-files.ts';
import { type ChatTarget, chatKey } from '../model/chat-target.ts';

/** The folder in which the agent works. */
const WORKSPACE: ChatFile = { kind: 'workspace', path: './' };

export interface SidePanel {
  readonly isOpen: Accessor<boolean>;
  readonly toggle: () => void;
  readonly file: Accessor<ChatFile>;
  readonly open: (file: ChatFile) => void;
  /** To what was open before; null at the beginning. */
  readonly back: Accessor<(() => void) | null>;
}

/** By chat: whoever comes back finds the panel as it was left. */
const panels = new Map<string, SidePanel>();

/** What lies beside a chat: the agent's files. */
export const sidePanelOf = (target: ChatTarget): SidePanel => {
  const key = chatKey(target);
  const known = panels.get(key);
  if (known) return known;
  const [isOpen, setOpen] = createSignal(false);
  const [way, setWay] = createSignal<readonly ChatFile[]>([WORKSPACE]);
  const panel: SidePanel = {
    isOpen,
    toggle: () => void setOpen((open) => !open),
    file: () => way().at(-1) ?? WORKSPACE,
    open: (file) => {
      setOpen(true);
      setWay((before) => [...before, file]);
    },
    back: () => (way().length > 1 ? () => void setWay((before) => before.slice(0, -1)) : null),
  };
  panels.set(key, panel);
  return panel;
};
