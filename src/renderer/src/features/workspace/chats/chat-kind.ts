import type { SidebarAgentState } from '@tevu/ui/features/agent-state/agent-state.ts';
import type { Icon } from '@tevu/ui/glyph.tsx';
import type { Accessor, Component, JSX } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';
import type { ChatEntry } from '../../conversation/model/chat-target.ts';

/** A chat as lists show it: the same object for as long as the chat is there. Its fields are live, so read them where you draw. */
export interface ListedChat extends ChatEntry {
  readonly name: string;
  /** Said after the name to those who do not see the face. */
  readonly title?: string | undefined;
  readonly face: () => JSX.Element;
  /** What it does or needs; it decides which filters show the chat, and the ring around an agent's face. */
  readonly state: SidebarAgentState | null;
  readonly unread: number | undefined;
  /** Below the name: what was said last, or what happens now. */
  readonly line: () => JSX.Element;
  /** When something was said last, as ISO text. */
  readonly at: string | null;
  readonly isMuted?: boolean | undefined;
  /** The person put it out of sight, into the group at the end. */
  readonly isHidden?: boolean | undefined;
  /** What its menu offers beside the places to which it can go. */
  readonly menu?: (() => JSX.Element) | undefined;
}

export interface ChatsOfKind {
  /** In the order of their host. */
  readonly list: Accessor<readonly ListedChat[]>;
  /** Stands in the menu of new things; null while the person may not make one. */
  readonly make?: Accessor<{ readonly label: string; readonly icon: Icon; readonly run: () => void } | null>;
}

/**
 * Chats that are not with agents, such as channels, from the default export of a `*.chat-kind.ts`. They stand in the sidebar, among
 * pins and in the way of Back and Forward, and open on a sheet of their own. The kind with the smallest order stands first where a
 * section holds several. Messages that such a chat sends through the composer need a `ChatDelivery`, and the search a source.
 */
export interface ChatKind extends Plug {
  readonly id: Exclude<ChatEntry['kind'], 'agent'>;
  /** Runs once for each server that the window shows, inside its contexts. */
  readonly create: () => ChatsOfKind;
  /** The sheet of the open chat, made anew for each. */
  readonly view: Component<{ readonly id: string }>;
}

export const chatKinds = plugsOf<ChatKind>(
  import.meta.glob<ChatKind>('../../**/*.chat-kind.ts', { eager: true, import: 'default' }),
);
