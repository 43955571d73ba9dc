/**
 * Runs in every page of the application before the page's own code, and gives it the object `tevu`: the one way to the main
 * process. Nothing reaches a page that was not decoded here.
 */
import { chatWindowTarget } from '@tevu/contracts/chat-window-address';
import { onDropped } from '@tevu/contracts/decoder-kit';
import { channelOf } from '@tevu/contracts/ipc-endpoints/endpoint';
import type { PageTransport } from '@tevu/contracts/page-transport';
import { createBridge } from './create-bridge.ts';
import { FileImports } from './file-imports.ts';
import { listenForGivenFiles } from './given-files.ts';
import { listenForInterfaceSizeKeys } from './interface-size-keys.ts';
import { ServerSelection } from './server-selection.ts';

declare const tevuTransport: PageTransport;

const transport = tevuTransport;
const selection = new ServerSelection(chatWindowTarget(location.search)?.serverId ?? null, () =>
  transport.request(channelOf('servers', 'list')),
);
const imports = new FileImports(transport, () => selection.serverId);
const bridge = createBridge({ transport, selection, report: reportError }, imports);

onDropped((label) => reportError(new Error(`A ${label} could not be read and was left out.`)));
// The selection follows every list, whether or not the page listens.
bridge.servers.onEvent(() => {});
listenForGivenFiles(window, imports);
listenForInterfaceSizeKeys(window, (step) => void bridge.stepInterfaceSize(step));
Object.defineProperty(globalThis, 'tevu', { value: bridge, enumerable: true });
