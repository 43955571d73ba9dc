import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Icon } from '@tevu/ui/glyph.tsx';
import type { Accessor, Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';

/** What changes about a page's icon in the rail. */
export interface RailFacts {
  /** Absent: always. The page closes when it is no longer offered. */
  readonly isOffered?: Accessor<boolean>;
  /** What waits on the page, such as "2 routines failed". */
  readonly attentionLabel?: Accessor<string | undefined>;
  /** Takes the place of showing the page. */
  readonly open?: (button: HTMLElement) => void;
}

/** A page of the window, from the default export of a `*.window-page.ts`. `id` is also what `showPage` takes. */
export interface WindowPage extends Plug {
  readonly title: MessageKey;
  readonly icon: Icon;
  /** "list": among the icons that the person arranges. "more": in the menu behind them, until it is pinned. "end": at the bottom. */
  readonly place: 'list' | 'more' | 'end';
  /** It needs the width of the server rail, too. */
  readonly isWide?: boolean;
  /** Everything beside the rails, in a row: columns on the desk, and `main` elements with the class "sheet". */
  readonly content: Component;
  /** Called once, in the rail, above the server scope. */
  readonly useRail?: () => RailFacts;
}

export const windowPages = plugsOf<WindowPage>(
  import.meta.glob<WindowPage>('../../**/*.window-page.ts', { eager: true, import: 'default' }),
);
