import { playwright } from '@vitest/browser-playwright';
import solid from 'vite-plugin-solid';
import { defineConfig } from 'vitest/config';
import { joinedIcons } from './scripts/joined-icons.ts';

const patientWaits = './tests/support/patient-waits.ts';
const pageTests = '{packages,src}/**/*.page.test.{ts,tsx}';
/** They need agent programs that are too large for every run of the tests. */
const realTests = 'tests/**/*.real.test.ts';
/** In milliseconds, far above what a busy computer needs: they only end a test that would hang. */
const patience = { testTimeout: 240_000, hookTimeout: 120_000, expect: { poll: { timeout: 60_000 } } };

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          // A process for each file would take twice as long to begin.
          pool: 'threads',
          setupFiles: patientWaits,
          include: ['{packages,src,scripts}/**/*.test.ts'],
          exclude: [pageTests, '**/node_modules/**'],
          ...patience,
        },
      },
      {
        plugins: [solid(), joinedIcons()],
        // A package that is only found during the run gives the pages a second copy of everything that they loaded before.
        optimizeDeps: { entries: [pageTests, 'packages/ui/{gallery,src}/**/*.{ts,tsx}', 'src/renderer/src/**/*.{ts,tsx}'] },
        test: {
          name: 'pages',
          setupFiles: [patientWaits, './tests/support/parked-pointer.ts'],
          include: [pageTests],
          // Each project takes every core: side by side they starve each other.
          sequence: { groupOrder: 1 },
          ...patience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: process.env.TEVU_BROWSER ?? '/usr/bin/chromium' } }),
            commands: { parkPointer: ({ page }) => page.mouse.move(-1, -1) },
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'application',
          setupFiles: patientWaits,
          include: ['tests/**/*.test.ts'],
          exclude: [realTests],
          // Each worker runs whole applications, each of them a browser and its programs.
          maxWorkers: 4,
          sequence: { groupOrder: 2 },
          ...patience,
        },
      },
      {
        test: {
          name: 'real',
          setupFiles: patientWaits,
          include: [realTests],
          maxWorkers: 4,
          sequence: { groupOrder: 3 },
          ...patience,
        },
      },
    ],
  },
});
