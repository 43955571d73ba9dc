import { join } from 'node:path';
import { PerformanceTrace } from '../../backend/core/resource-monitor/performance-trace.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly performanceTrace: PerformanceTrace;
  }
}

export const builders = {
  performanceTrace: ({ folders, teardown }) => {
    const trace = new PerformanceTrace(join(folders.logs, 'performance-trace.jsonl'));
    teardown.push('stores', 'the performance trace', () => {
      trace.record({ kind: 'exit', name: 'quit', durationMs: performance.now(), outcome: 'ok' });
      return trace.flush();
    });
    return trace;
  },
} satisfies Builders;
