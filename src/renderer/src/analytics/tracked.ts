import { desktopAnalytics } from './desktop-analytics.ts';
import type { AnalyticsProperties } from './sanitize-event.ts';

interface Told<Answer> {
  readonly event: string;
  readonly properties?: AnalyticsProperties | undefined;
  /** What only the answer tells. */
  readonly ofAnswer?: (answer: Answer) => AnalyticsProperties;
  readonly failureCode: string;
}

/** Tells how something ended that a person began just now, and answers as it does. */
export const tracked = async <Answer>(work: Promise<Answer>, told: Told<Answer>): Promise<Answer> => {
  const { event, properties, ofAnswer, failureCode } = told;
  // Whoever began it may have signed out by the end.
  const { track } = desktopAnalytics.scope();
  try {
    const answer = await work;
    track(event, { ...properties, ...ofAnswer?.(answer), result: 'succeeded' });
    return answer;
  } catch (failure) {
    track(event, { ...properties, result: 'failed', failure_code: failureCode });
    throw failure;
  }
};
