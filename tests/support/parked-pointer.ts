import { beforeEach } from 'vitest';
import { commands } from 'vitest/browser';

declare module 'vitest/browser' {
  interface BrowserCommands {
    parkPointer: () => Promise<void>;
  }
}

// Tests share their browser tabs, and the pointer stays where the last one left it: over whatever the next one draws there.
beforeEach(() => commands.parkPointer());
