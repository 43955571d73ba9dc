import { vi } from 'vitest';

/** In milliseconds. A wait ends as soon as it can: the second that Vitest gives it is too short for a busy machine. */
const PATIENCE = 20_000;
const { waitFor, waitUntil } = vi;
vi.waitFor = (work, options = PATIENCE) => waitFor(work, options);
vi.waitUntil = (work, options = PATIENCE) => waitUntil(work, options);
