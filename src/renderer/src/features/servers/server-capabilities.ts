import type { ServerSummary } from '@tevu/contracts/servers';

/** Whether the server has a feature. This computer has all; a joined one those that it has told since it was connected. */
export const serverSupportsCapability = (server: ServerSummary | null | undefined, capability: string): boolean =>
  server?.kind === 'local' || server?.compatibility?.capabilities.includes(capability) === true;
