const SECOND = 1000;
const MINUTE = 60 * SECOND;

export const PROVIDER_TIMING = {
  requestTimeoutMs: 30 * SECOND,
  startTimeoutMs: 30 * SECOND,
  /** For a program that took too long once, and for a new version, which may have to prepare itself. */
  longStartTimeoutMs: 2 * MINUTE,
  accountCheckTimeoutMs: 5 * SECOND,
  /** Below the request time-out, because a slow answer to it says nothing about the program. */
  modelListTimeoutMs: 10 * SECOND,
  usageReadTimeoutMs: 15 * SECOND,

  /** How long a program that ended or did not answer is left alone, by the number of failures in a row. */
  retryDelaysMs: [SECOND, 5 * SECOND, 30 * SECOND],
  /** A program that ran this long counts as sound, whatever ended it. */
  soundRunMs: MINUTE,
  /** After so many failures in a row only a person starts the program. */
  startFailureLimit: 6,

  idleCheckMs: MINUTE,
  idleReleaseMs: 30 * MINUTE,
  /** For a provider that no agent uses. */
  unassignedReleaseMs: 5 * MINUTE,
  restartPollMs: SECOND,
  signInFilePollMs: 2 * SECOND,
} as const;

export type ProviderTiming = {
  readonly [Key in keyof typeof PROVIDER_TIMING]: Key extends 'retryDelaysMs' ? readonly number[] : number;
};
