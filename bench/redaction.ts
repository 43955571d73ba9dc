/*
 * Times the log redaction with 15,000 random secrets registered: once for adding one more secret
 * and redacting a line that holds it, and once for masking a large output. Setup and the making of
 * new secrets stay outside the clock.
 */
import { randomBytes } from 'node:crypto';
import { redactOutputText, redactText, registerSecretValue, registerSecretValues } from '../src/backend/core/logger.ts';
import type { Scenario } from './scenario.ts';

const REGISTERED = 15_000;
const newSecret = (): string => randomBytes(12).toString('base64');
const registerMany = (): void => registerSecretValues(Array.from({ length: REGISTERED }, newSecret));

const timed = (run: () => void): number => {
  const start = performance.now();
  run();
  return performance.now() - start;
};

export const scenarios: Scenario[] = [
  {
    name: 'registering a secret among 15,000, and the next log line',
    limit: 20,
    unit: 'ms at worst',
    run: async () => {
      registerMany();
      const times = Array.from({ length: 200 }, () => {
        const secret = newSecret();
        // The redaction is timed together with the registration, so work that is put off until the
        // next line is counted as well.
        return timed(() => {
          registerSecretValue(secret);
          if (redactText(`Signed in with ${secret}.`).includes(secret)) throw new Error('The secret was not redacted.');
        });
      });
      return Math.max(...times);
    },
  },
  {
    name: 'masking 100 KB of tool output with 15,000 secrets registered',
    limit: 20,
    unit: 'ms in the median',
    run: async () => {
      registerMany();
      const output = 'src/index.ts:42: const answer = await fetch(address, { method: "POST" }); // 3f9a\n'.repeat(1250);
      const times = Array.from({ length: 21 }, () => timed(() => redactOutputText(output)));
      // Index 10 of 21 sorted times is the median, with ten on either side.
      return times.sort((one, other) => one - other)[10]!;
    },
  },
];
