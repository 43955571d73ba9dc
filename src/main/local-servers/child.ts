/** The process of one local server. It ends with the pipe to the application that started it, however that ended. */
import { createInterface } from 'node:readline';
import { applicationFolders } from '../folders.ts';
import { openHeadless } from '../server-mode/open-headless.ts';
import { decodeStart, readyLine } from './messages.ts';

const commands = createInterface({ input: process.stdin });
let end = (): unknown => process.exit(0);
commands.once('close', () => end());

commands.once('line', async (line) => {
  const { build, ownerSecret, serverName } = decodeStart(JSON.parse(line));
  const application = await openHeadless({
    build,
    folders: applicationFolders(process.argv.slice(2)),
    serverMode: null,
    localServer: { ownerSecret, serverName },
    released: () => {},
  });
  end = () => application.shutDown.quit();
  const { teamHost, teamStore } = application.services;
  const { fingerprint, publicKey, serverId, serverName: name } = teamStore.identity.current!;
  const { apiUrl } = teamHost.status;
  const ownerMemberId = teamStore.members.ownerId!;
  process.stdout.write(readyLine({ serverId, serverName: name, apiUrl: apiUrl!, fingerprint, publicKey, ownerMemberId }));
});
