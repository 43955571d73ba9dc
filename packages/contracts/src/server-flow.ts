/** A server of one's own: the command that installs it on another machine, and how it is found again once it is registered. */
import { isEd25519HostPublicKey } from './host-key-handover.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import type { ServerSummary } from './servers.ts';

/**
 * The person copies the command and runs it on a Linux machine. It carries no claim: the installer asks for that at a hidden prompt.
 * `downloadHost` is the origin that serves the installer.
 */
export const formatServerInstallCommand = (downloadHost: string, options: { readonly name?: string } = {}): string => {
  if (Object.keys(options).some((key) => key !== 'name')) throw new Error('Invalid public installer options.');
  const command = `curl -fsSL ${downloadHost}/install-server.sh | sudo bash -s -- --claim-prompt`;
  if (options.name === undefined) return command;
  const name = options.name.trim();
  const fits = name.length >= INPUT_LIMITS.serverNameMin && name.length <= INPUT_LIMITS.serverName;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a control character could end the line in a terminal
  if (!fits || /[\u0000-\u001f\u007f]/.test(name)) throw new Error('Invalid public server name.');
  return `${command} --name '${name.replaceAll("'", "'\\''")}'`;
};

export interface ClaimRegistration {
  readonly hostId: string;
  readonly devicePublicKey: string;
}
/** The server that was registered by a claim: its id alone proves nothing, its key does. */
export const resolveRegisteredClaimServer = (
  { hostId, devicePublicKey }: ClaimRegistration,
  servers: readonly ServerSummary[],
): ServerSummary | null => {
  const [server, ...others] = servers.filter(({ id }) => id === hostId);
  const isIt =
    others.length === 0 &&
    server?.kind === 'remote' &&
    isEd25519HostPublicKey(devicePublicKey) &&
    server.pinnedDevicePublicKey === devicePublicKey;
  return isIt ? server : null;
};

/** Whether the server can be opened now. What a person may do there is the server's to say. */
export const canOpenRegisteredClaimServer = (server: ServerSummary, registration: ClaimRegistration): boolean => {
  const protocol = server.compatibility?.negotiatedProtocol;
  return (
    resolveRegisteredClaimServer(registration, [server]) !== null &&
    server.state === 'online' &&
    !server.capabilitiesPending &&
    Number.isSafeInteger(protocol) &&
    Number(protocol) > 0 &&
    !server.issue &&
    !server.hostRestart &&
    !server.hostedSleep &&
    !server.hostedIssue
  );
};
