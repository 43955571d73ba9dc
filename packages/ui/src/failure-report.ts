import { createContext, useContext } from 'solid-js';

/** Which operation failed, for whom, and why: fixed codes only, never a text that a person or a program wrote. */
export interface FailureReport {
  readonly operation: string;
  readonly source: string;
  readonly cause_code: string;
}

/** A report as it was shown to the person. */
export interface ShownFailureReport extends FailureReport {
  readonly severity: 'error' | 'warning';
  readonly presentation: 'banner' | 'toast';
}

export const unknownFailure: FailureReport = { operation: 'other', source: 'system', cause_code: 'unknown' };

const FailureObserver = createContext<(report: ShownFailureReport) => void>(() => {});

/** The page's root hears through it of every failure that a banner shows. */
export const FailureObserverProvider = FailureObserver.Provider;

export const useFailureObserver = () => useContext(FailureObserver);
