import { join } from 'node:path';
import { PerformanceTrace } from '../../backend/core/resource-monitor/performance-trace.ts';
import type { Application } from '../application.ts';

export const buildPerformanceTrace = ({ folders, teardown }: Application): PerformanceTrace => {
  const trace = new PerformanceTrace(join(folders.logs, 'performance-trace.jsonl'));
  teardown.push('stores', 'the performance trace', () => {
    trace.record({ kind: 'exit', name: 'quit', durationMs: performance.now(), outcome: 'ok' });
    return trace.flush();
  });
  return trace;
};
