import { fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { createTevuLogger } from '../../core/logger.ts';
import type { DocumentPreview } from '../../neighbours/document-preview.ts';

const logger = createTevuLogger('documents');

/** Far above what a document takes: it ends one that would never be ready. */
const PATIENCE_MS = 60_000;
const MEMORY_MEGABYTES = 1024;

/** Turns Word documents into HTML. Each is read by a process of its own, which a broken or hostile one may end. */
export class DocumentConversion implements DocumentPreview {
  readonly #script = fileURLToPath(new URL('./document-converter.ts', import.meta.url));
  readonly #ends = new Set<() => void>();

  convert(document: Uint8Array): Promise<string | null> {
    const { SystemRoot } = process.env;
    const converter = fork(this.#script, {
      serialization: 'advanced',
      stdio: 'ignore',
      execArgv: [`--max-old-space-size=${MEMORY_MEGABYTES}`],
      env: SystemRoot === undefined ? {} : { SystemRoot },
    });
    return new Promise((resolve) => {
      const end = (answer: unknown): void => {
        if (!this.#ends.delete(stop)) return;
        clearTimeout(timer);
        converter.kill('SIGKILL');
        const html = isDynamicRecord(answer) && isString(answer.html) ? answer.html : null;
        if (html === null)
          logger.info('A document was not converted.', { reason: isDynamicRecord(answer) ? answer.error : answer });
        resolve(html);
      };
      const stop = () => end('stopped');
      const timer = setTimeout(() => end('timeout'), PATIENCE_MS);
      this.#ends.add(stop);
      converter.once('message', end);
      converter.once('error', () => end('not-started'));
      converter.once('exit', () => end('ended'));
      converter.send(document, (failure) => failure && end('not-started'));
    });
  }

  dispose(): void {
    for (const end of this.#ends) end();
  }
}
