/** How a process learns that it runs without windows, as the server of a team. */
import { isAbsolute, join } from 'node:path';
import { legacyEnvValue } from '../../backend/core/environment.ts';

export interface ServerMode {
  /** Through it the server is administered. */
  readonly controlSocket: string;
  readonly runtimeFolder: string;
  readonly teamApiPort: number | null;
  /** Whoever makes a file here shows that they may decide who gets in. */
  readonly rootProof: { readonly folder: string; readonly ownerUid: number };
}

const portOf = (text: string | undefined): number | null => {
  const port = Number(text?.trim());
  return Number.isInteger(port) && port > 0 && port < 65_536 ? port : null;
};

const uidOf = (text: string | undefined): number | null => (/^\d+$/.test(text?.trim() ?? '') ? Number(text) : null);

/** Null: this process has windows. */
export const serverModeOf = (environment: NodeJS.ProcessEnv): ServerMode | null => {
  const value = (name: string) => legacyEnvValue(name, environment);
  const runtimeFolder = environment.XDG_RUNTIME_DIR?.trim() ?? '';
  if (value('TEVU_SERVER') !== '1' || value('TEVU_HOSTED_SERVER') === '1' || !isAbsolute(runtimeFolder)) return null;
  return {
    controlSocket: join(runtimeFolder, 'tevu-control.sock'),
    runtimeFolder,
    teamApiPort: portOf(value('TEVU_TEAM_API_PORT')),
    rootProof: {
      folder: join(runtimeFolder, 'pair-proof'),
      ownerUid: uidOf(value('TEVU_ROOT_PROOF_UID')) ?? process.getuid?.() ?? 0,
    },
  };
};
