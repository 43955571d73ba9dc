/** What a platform may be unable to do. The names are for people: they go into messages and logs. */
export type ShellFeature =
  | 'always-on-top windows'
  | 'frameless windows'
  | 'transparent windows'
  | 'minimum window size'
  | 'file dialogs'
  | 'folder dialogs'
  | 'notifications'
  | 'keep-awake'
  | 'system clipboard'
  | 'system opener'
  | 'tray icon';

export class UnsupportedError extends Error {
  readonly feature: ShellFeature;

  constructor(feature: ShellFeature, reason: string) {
    super(`This computer has no ${feature}: ${reason}`);
    this.name = 'UnsupportedError';
    this.feature = feature;
  }
}
