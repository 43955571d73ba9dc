/** The thread of `StepMasker`: takes the secrets out of what tools were given and answered. */
import { parentPort } from 'node:worker_threads';
import { registerSecretValues } from '../../core/logger.ts';
import type { MaskingMessage, MaskingOutcome } from './step-masker.ts';
import { keptText } from './step-text.ts';

parentPort?.on('message', (message: MaskingMessage) => {
  if ('secrets' in message) return registerSecretValues(message.secrets, { allowShort: true });
  const outcome: MaskingOutcome = { id: message.id, texts: message.texts.map(keptText) };
  parentPort?.postMessage(outcome);
});
