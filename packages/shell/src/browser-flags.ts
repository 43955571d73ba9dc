import { statfsSync } from 'node:fs';

export interface BrowserSettings {
  readonly profile: string;
  readonly headless: boolean;
  /** The name that the desktop knows the windows by. */
  readonly windowClass: string;
  /** Names that pages may look up, besides this computer's own. */
  readonly reachableHosts: readonly string[];
  /** Opens a debugging port on loopback as well; 0 takes any free one. */
  readonly debugPort: number | null;
  /** Draws without the graphics hardware. */
  readonly softwareDrawing?: boolean;
}

/** Chromium honours only the last list of disabled features: this is the only one. */
const DISABLED_FEATURES = [
  'AutofillServerCommunication',
  'CertificateTransparencyComponentUpdater',
  'DialMediaRouteProvider',
  'InterestFeedContentSuggestions',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
  // peers would get names of this network in place of addresses, and could not look them up
  'WebRtcHideLocalIpsWithMdns',
];

/** The browser ends when the memory that its processes share runs out; where that is short it takes files instead. */
const ENOUGH_SHARED_BYTES = 4_080_218_931;
const isSharedMemoryShort = (): boolean => {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm');
    return bavail * bsize < ENOUGH_SHARED_BYTES;
  } catch {
    return false;
  }
};

/** A browser that shows the application's windows and nothing else, and that talks to nobody by itself. */
export const browserFlags = (settings: BrowserSettings): string[] => [
  `--user-data-dir=${settings.profile}`,
  `--class=${settings.windowClass}`,
  '--remote-debugging-pipe',
  ...(settings.debugPort === null ? [] : [`--remote-debugging-port=${settings.debugPort}`]),
  '--enable-unsafe-extension-debugging',
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--deny-permission-prompts',
  '--disable-search-engine-choice-screen',

  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-quic',
  '--disable-sync',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  `--disable-features=${DISABLED_FEATURES.join()}`,
  // what one stranger's page or picture keeps busy must not stop those of others
  '--enable-features=IsolateSandboxedIframes:grouping/per-document',
  `--host-resolver-rules=${['MAP * ~NOTFOUND', ...['127.0.0.1', 'localhost', ...settings.reachableHosts].map((host) => `EXCLUDE ${host}`)].join(' , ')}`,

  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--autoplay-policy=no-user-gesture-required',

  ...(isSharedMemoryShort() ? ['--disable-dev-shm-usage'] : []),
  ...(settings.softwareDrawing ? ['--disable-gpu'] : []),
  ...(settings.headless ? ['--headless=new', '--screen-info={1600x1000}'] : []),
  // Chromium's sandbox refuses to run for root, and only then may it be missing; the second flag hides the bar about it
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
];
