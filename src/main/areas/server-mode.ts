import type { Application } from '../application.ts';
import { ControlSocket } from '../server-mode/control-socket.ts';
import { serverControl } from '../server-mode/server-control.ts';

export const register = ({ build, serverMode: mode, services, teardown, whenStarted }: Application): void => {
  if (mode === null) return;
  const { teamHost: host, teamStore: team } = services;
  const socket = new ControlSocket(mode.controlSocket, serverControl({ mode, version: build.version, host, team }));
  teardown.push('host', 'the administration of the server', () => socket.stop());
  whenStarted(() => socket.start());
};
