/** Which build of the application this is. */
export interface BuildInfo {
  readonly version: string;
  /** Of the source code; empty when it is not known. */
  readonly commit: string;
  readonly variant: 'production' | 'dev' | 'preview';
  /** False for one that runs from its source tree. */
  readonly isPackaged: boolean;
}

/** Written in by the build. */
declare const TEVU_BUILD: BuildInfo;
export const buildInfo = (): BuildInfo => TEVU_BUILD;
