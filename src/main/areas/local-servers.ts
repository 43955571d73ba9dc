import type { Application, Builders } from '../application.ts';
import { LocalServers } from '../local-servers/local-servers.ts';

declare module '../application.ts' {
  interface Services {
    readonly localServers: LocalServers;
  }
}

export const builders = {
  localServers: ({ build, folders, secrets, services, teardown }) => {
    const servers = new LocalServers({
      userData: folders.userData,
      build,
      cipher: secrets('error.app.secretStorageUnavailable'),
      attach: (server) => services.joinedServers.attachLocal(server),
      detach: (serverId) => services.joinedServers.detachLocal(serverId),
    });
    teardown.push('host', 'the servers on this computer', () => servers.close());
    return servers;
  },
} satisfies Builders;

export const register = ({ door, localServer, serverMode, services, whenStarted }: Application): void => {
  // A server has no servers of its own.
  if (localServer !== null || serverMode !== null) return;
  const { localServers } = services;
  door.register('localServers', {
    create: ({ name }) => localServers.create(name),
    restart: ({ serverId }) => localServers.restart(serverId),
    delete: ({ serverId }) => localServers.delete(serverId),
  });
  whenStarted(() => localServers.open());
};
