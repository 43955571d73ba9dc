/*
 * Manages MCP servers and the sign-ins they need, from the server list through relay pages to a
 * stored sign-in app. Only the two list reads are 'query'; the rest are 'scoped', and that
 * includes the read getMcpSignInApp.
 */
import { request } from './endpoint.ts';

export const mcpServersEndpoints = {
  listMcpServers: request('query', 'any'),
  saveMcpServer: request('scoped', 'any'),
  removeMcpServer: request('scoped', 'any'),
  setMcpServerEnabled: request('scoped', 'any'),
  testMcpServer: request('scoped', 'any'),
  listMcpSignIns: request('query', 'any'),
  signInMcpServer: request('scoped', 'any'),
  signOutMcpServer: request('scoped', 'any'),
  cancelMcpSignIn: request('scoped', 'any'),
  mcpSignInPage: request('scoped', 'any'),
  mcpSignInRelay: request('scoped', 'any'),
  openMcpSignInRelay: request('scoped', 'any'),
  completeMcpSignInRelay: request('scoped', 'any'),
  getMcpSignInApp: request('scoped', 'any'),
  saveMcpSignInApp: request('scoped', 'any'),
  removeMcpSignInApp: request('scoped', 'any'),
} as const;
