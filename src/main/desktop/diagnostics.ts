import { writeFile } from 'node:fs/promises';
import { release } from 'node:os';
import { QUEUE_DELIVERY_STATUSES } from '@tevu/contracts/queue';
import type { Application } from '../application.ts';

/**
 * The state of this installation for whoever helps the person: figures, versions and ids, and nothing that anybody wrote. Every
 * field is named here, so that one that is added to a record later stays out.
 */
export const readDiagnostics = async ({ build, services }: Application, now = new Date()): Promise<object> => {
  const { agentService, performanceTrace, providers, resourceMonitor } = services;
  const { phase, cliVersion, auth, capabilities, fullAccess } = providers.runtime.status();
  const agents = agentService.listAgents();
  const queues = agents.map(({ id }) => {
    const { deliveries } = agentService.listQueue(id);
    const countOf = (status: string): number => deliveries.filter((delivery) => delivery.status === status).length;
    return { agentId: id, deliveries: Object.fromEntries(QUEUE_DELIVERY_STATUSES.map((status) => [status, countOf(status)])) };
  });
  return {
    schemaVersion: 5,
    generatedAt: now.toISOString(),
    application: {
      version: build.version,
      packaged: build.isPackaged,
      platform: process.platform,
      architecture: process.arch,
      osRelease: release(),
      node: process.versions.node,
      v8: process.versions.v8,
    },
    agent: {
      phase,
      cliVersion,
      authentication: auth.kind,
      capabilities,
      fullAccess,
      agentCount: agents.length,
      queues,
    },
    // TODO(mcp): the servers that the person configured. TODO(browser): its tabs, and those that agents control.
    mcpServers: { count: 0, enabledCount: 0, servers: [] },
    browser: { tabCount: 0, activeControlCount: 0 },
    resources: resourceMonitor.diagnostics(),
    trace: await performanceTrace.summarize(),
    privacy: 'Contains no conversations, URLs, email addresses, tokens, file contents, file paths, or raw error messages.',
  };
};

/** False when the person chose no place: then nothing was read. */
export const exportDiagnostics = async (
  application: Application,
  choosePlace: (name: string) => Promise<string | null>,
): Promise<boolean> => {
  const now = new Date();
  const place = await choosePlace(`Tevu-diagnostics-${now.toISOString().slice(0, 10)}.json`);
  if (place === null) return false;
  await writeFile(place, `${JSON.stringify(await readDiagnostics(application, now), null, 2)}\n`, { mode: 0o600 });
  return true;
};
