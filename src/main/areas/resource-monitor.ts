import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import type { ShellProcess } from '../../backend/core/resource-monitor/process-groups.ts';
import { ResourceMonitor, type ResourceSources } from '../../backend/core/resource-monitor/resource-monitor.ts';
import type { Application, Builders } from '../application.ts';

const TYPES: Readonly<Record<string, string>> = { browser: 'Browser', renderer: 'Tab' };

const CLOCKS_INTERVAL_MS = 10_000;
/** Further than anybody sets a clock right. */
const SLEEP_MS = 5000;

/** While the computer sleeps, only one of the two clocks goes on. */
const onResume = (listener: () => void): (() => void) => {
  const difference = () => Date.now() - performance.now();
  let before = difference();
  const timer = setInterval(() => {
    const now = difference();
    if (now - before > SLEEP_MS) listener();
    before = now;
  }, CLOCKS_INTERVAL_MS).unref();
  return () => clearInterval(timer);
};

/** Tells whether any agent works. */
const onWork =
  ({ services }: Application): ResourceSources['onWork'] =>
  (listener) => {
    const working = new Set(services.turns.lifecycle.turns.all().map(({ turnId }) => turnId));
    listener(working.size > 0);
    return services.agentEvents.subscribe((event) => {
      const before = working.size;
      if (event.type === 'turn-started') working.add(event.turnId);
      else if (event.type === 'turn-completed') working.delete(event.turnId);
      if (before > 0 !== working.size > 0) listener(working.size > 0);
    });
  };

/** The database tells it of every request, so it may be built in the midst of any other service: it asks for them later. */
const createResourceMonitor = (application: Application): ResourceMonitor => {
  const { desktop, folders, pages, services } = application;
  const shellProcesses = async (): Promise<ShellProcess[]> => {
    const { shell } = await desktop;
    return (await shell.processes()).map(({ type, id }) => ({ type: TYPES[type] ?? type, pid: id }));
  };
  return new ResourceMonitor({
    userDataPath: folders.userData,
    codeFolder: import.meta.dirname,
    isServer: false,
    trace: services.performanceTrace,
    sources: {
      shellProcesses,
      browserTabPids: () => new Set(),
      browserTabs: () => 0,
      onWork: onWork(application),
      agentPrograms: () => services.providers.processes.running,
      activeTurns: () => services.turns.lifecycle.turns.all().length,
      onProcessGone: (listener) => pages.onCrashed(({ reason }) => listener('renderer', reason)),
      // Only its end shows.
      onSuspend: () => () => {},
      onResume,
    },
  });
};

declare module '../application.ts' {
  interface Services {
    readonly resourceMonitor: ResourceMonitor;
  }
}

export const builders = {
  resourceMonitor: createResourceMonitor,
} satisfies Builders;

export const register = ({ services, teardown, whenStarted }: Application): void => {
  const { resourceMonitor } = services;
  teardown.push('stores', 'the resource monitor', () => runCauseEffect(resourceMonitor.close()));
  // Nobody takes the figures of a closed day yet.
  whenStarted(() => resourceMonitor.start(() => {}));
};
