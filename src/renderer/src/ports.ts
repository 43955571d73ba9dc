/** The ways to the main process. Call a port each time, and keep nothing of it: a page may be given another bridge. */
import type { BridgeObject } from '@tevu/contracts/bridge-object';

declare global {
  interface Window {
    readonly tevu: BridgeObject;
  }
}

type Port = () => BridgeObject;
const port: Port = () => window.tevu;

export const appPort: Port = port;
export const agentsPort: Port = port;
export const browserDockPort: Port = port;
export const conversationPort: Port = port;
export const dynamicIslandPort: Port = port;
export const filesPort: Port = port;
export const projectInvitesPort: Port = port;
export const providersPort: Port = port;
export const remoteDesktopPort: Port = port;
export const serverSetupPort: Port = port;
export const serversPort: Port = port;
export const sidebarPort: Port = port;
export const skillsPort: Port = port;
export const speechPort: Port = port;
export const usagePort: Port = port;
