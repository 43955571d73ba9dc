import { boolean, oneOf, type Predicate, type RecordRule, record, type TypeOf } from './decoder-kit.ts';

/** The colours of the application; `system` follows the computer. */
const appearance = oneOf(['system', 'light', 'dark']);
export type AppAppearance = TypeOf<typeof appearance>;
export const isAppAppearance: Predicate<AppAppearance> = appearance.is;
export const DEFAULT_APP_APPEARANCE: AppAppearance = 'system';

const preference = record({
  appearance,
  /** The main window shows the desktop, blurred, behind a translucent page. */
  transparentWindow: boolean,
});
export interface AppAppearancePreference extends TypeOf<typeof preference> {}
export const appAppearancePreference: RecordRule<AppAppearancePreference> = preference;
