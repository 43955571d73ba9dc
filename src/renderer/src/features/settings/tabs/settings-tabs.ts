import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Icon } from '@tevu/ui/glyph.tsx';
import type { Accessor, Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';
import type { SettingsKind } from '../../workspace/window-page-context.tsx';

/** A setting that the search finds. */
export interface SettingsSearchRow {
  readonly titleKey: MessageKey;
  readonly descriptionKey?: MessageKey;
  /** The `data-settings-row` of the row in its tab, by convention its title key. Without it the search opens the tab. */
  readonly anchor?: string;
}

/** A tab of the settings, from the default export of a `*.settings-tab.ts`. */
export interface SettingsTab extends Plug {
  /** The person's own settings, or those of a server. */
  readonly kind: SettingsKind;
  readonly title: MessageKey;
  readonly description?: MessageKey;
  readonly icon: Icon;
  /** Reads what surrounds it with `useSettingsScreen`. */
  readonly content: Component;
  readonly rows?: readonly SettingsSearchRow[];
  /** Called once in each server scope. Absent: the tab is always there. */
  readonly useShown?: () => Accessor<boolean>;
}

export const settingsTabs = plugsOf<SettingsTab>(
  import.meta.glob<SettingsTab>('../../**/*.settings-tab.ts', { eager: true, import: 'default' }),
);
