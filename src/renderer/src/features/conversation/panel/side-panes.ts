import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Icon } from '@tevu/ui/glyph.tsx';
import type { Accessor, Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';
import type { RightPanelMode } from './right-panel.ts';

/** What a pane is in one chat. */
export interface SidePaneFacts {
  /** Whether the panel offers to open it. Absent: always. */
  readonly isOffered?: Accessor<boolean>;
  /** Takes the place of the title, such as the name of an open file. */
  readonly name?: Accessor<string | undefined>;
  /** The mode in which it opens, for a pane with more than one. */
  readonly mode?: Accessor<RightPanelMode>;
  /**
   * Runs before the tab closes, on every way. Answering false keeps the tab: the pane asks first, and then calls `removeTab` of
   * `useSidePanel`.
   */
  readonly beforeClose?: () => boolean | undefined;
}

/**
 * A pane of the panel beside a chat, from the default export of a `*.side-pane.ts`. `id` is also the mode of the right panel in
 * which the pane shows.
 */
export interface SidePane extends Plug {
  readonly title: MessageKey;
  readonly icon: Icon;
  /** Drawn inside the chat, so `useChatView` and `useSidePanel` are there. It fills the panel under the tabs. */
  readonly content: Component;
  /** Called once in each open chat. */
  readonly useChat?: () => SidePaneFacts;
}

export const sidePanes = plugsOf<SidePane>(
  import.meta.glob<SidePane>('../../**/*.side-pane.ts', { eager: true, import: 'default' }),
);
