/**
 * How a feature brings chats that are not with agents, such as channels. A file `NAME.chat-kind.ts` in its folder, which the window
 * finds by itself, exports a `ChatKind` as `chatKind`; from then on its chats stand in the sidebar, the search for a name, pins, Back
 * and Forward, and open on a sheet of their own. Messages that such a chat sends through the composer need a `ChatDelivery` too.
 */
import type { SidebarAgentState } from '@tevu/ui/features/agent-state/agent-state.ts';
import type { Icon } from '@tevu/ui/glyph.tsx';
import type { Accessor, Component, JSX } from 'solid-js';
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

export interface ChatKind {
  readonly kind: Exclude<ChatEntry['kind'], 'agent'>;
  /** Runs once for each server that the window shows, inside its contexts. */
  readonly create: () => ChatsOfKind;
  /** The sheet of the open chat, made anew for each. */
  readonly view: Component<{ readonly id: string }>;
}

const files = import.meta.glob<{ readonly chatKind: ChatKind }>('../../**/*.chat-kind.{ts,tsx}', { eager: true });
/** In the order of the sidebar, where a section holds several kinds. */
export const chatKinds: ChatKind[] = Object.values(files).map(({ chatKind }) => chatKind);
