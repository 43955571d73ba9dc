/**
 * Tells how the application is used, once a person has agreed. Nothing leaves the page before that, nor without an address that
 * takes it, and then only what `sanitizeDesktopAnalyticsEvent` lets pass.
 */
import type { AppInfo } from '@tevu/contracts/app-records';
import { EVENT_PROPERTIES } from './analytics-events.ts';
import { type AnalyticsProperties, sanitizeDesktopAnalyticsEvent } from './sanitize-event.ts';

export const MAX_PENDING_EVENTS = 100;

export interface AnalyticsTracker {
  readonly track: (event: string, properties?: AnalyticsProperties) => void;
}
interface PendingEvent {
  readonly event: string;
  readonly properties: AnalyticsProperties;
  /** The account, or null. */
  readonly person: string | null;
  readonly at: string;
}

let app: AppInfo | null = null;
let isEnabled = false;
let person: string | null = null;
let pending: PendingEvent[] = [];
let isSending = false;

const send = async (): Promise<void> => {
  const address = app?.analyticsCaptureUrl;
  if (isSending || !address) return;
  isSending = true;
  while (isEnabled && pending.length > 0) {
    const events = pending;
    pending = [];
    const { name, version, platform, variant } = app!;
    const body = JSON.stringify({ app: { name, version, platform, variant }, events });
    // What does not arrive is lost: figures are not worth a second try.
    await fetch(`${address}/events`, { method: 'POST', headers: { 'content-type': 'application/json' }, body }).catch(() => {});
  }
  isSending = false;
};

const trackerFor = (whose: () => string | null): AnalyticsTracker => ({
  track: (event, properties = {}) => {
    if (!isEnabled || !Object.hasOwn(EVENT_PROPERTIES, event)) return;
    const safe = sanitizeDesktopAnalyticsEvent(event, properties);
    pending = [...pending, { event, properties: safe, person: whose(), at: new Date().toISOString() }].slice(-MAX_PENDING_EVENTS);
    void send();
  },
});

export const desktopAnalytics = {
  ...trackerFor(() => person),
  /** Whether anything can be sent from now on. */
  configure: (info: AppInfo): boolean => {
    app = info;
    void send();
    return info.analyticsCaptureUrl !== undefined;
  },
  setTrackingEnabled: (enabled: boolean): void => {
    isEnabled = enabled;
    if (!enabled) pending = [];
  },
  setUser: (user: { readonly id: string } | null): void => {
    person = user?.id ?? null;
  },
  /** For work that ends later: its events stay with whoever began it. */
  scope: (): AnalyticsTracker => {
    const now = person;
    return trackerFor(() => now);
  },
  anonymousScope: (): AnalyticsTracker => trackerFor(() => null),
};
