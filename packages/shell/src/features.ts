/** What a computer may be unable to do. The names are for people: they go into messages and logs. */
export type ShellFeature =
  | 'click-through windows'
  | 'file dialogs'
  | 'folder dialogs'
  | 'frameless windows'
  | 'keep-awake'
  | 'notifications'
  | 'save dialogs'
  | 'system clipboard'
  | 'transparent windows'
  | 'tray icons'
  | 'windows above others';

export class UnsupportedError extends Error {
  readonly feature: ShellFeature;

  constructor(feature: ShellFeature) {
    super(`This computer offers no ${feature} to the application.`);
    this.name = 'UnsupportedError';
    this.feature = feature;
  }
}

/** The browser can't do these on any system. */
const NOWHERE: readonly ShellFeature[] = [
  'click-through windows',
  'frameless windows',
  'transparent windows',
  'tray icons',
  'windows above others',
];
const NEEDING_DISPLAY: readonly ShellFeature[] = [
  'folder dialogs',
  'keep-awake',
  'notifications',
  'save dialogs',
  'system clipboard',
];

export interface Surroundings {
  readonly isHeadless: boolean;
  /** Something else than a person may choose files, such as a test that is attached to the pages. */
  readonly isDebugged: boolean;
  readonly hasFolderDialog: boolean;
}

/** Everything that can't be done here, so that the application can say so before anybody tries. */
export const unsupportedFeatures = ({ isHeadless, isDebugged, hasFolderDialog }: Surroundings): ReadonlySet<ShellFeature> =>
  new Set([
    ...NOWHERE,
    ...(isHeadless ? NEEDING_DISPLAY : []),
    ...(isHeadless && !isDebugged ? (['file dialogs'] as const) : []),
    ...(hasFolderDialog ? [] : (['folder dialogs'] as const)),
  ]);
