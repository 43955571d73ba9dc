import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { keyringKey } from '@tevu/shell/keyring-key';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { ComputerKeyring } from '../../backend/core/sealed-secrets.ts';

const logger = createTevuLogger('keyring');

const DESKTOPS_WITH_KEYRING = new Set([
  'COSMIC',
  'Deepin',
  'GNOME',
  'KDE',
  'MATE',
  'Pantheon',
  'UKUI',
  'Unity',
  'X-Cinnamon',
  'XFCE',
]);
const SESSIONS_WITH_KEYRING = new Set(['cinnamon', 'deepin', 'gnome', 'mate', 'ubuntu', 'ukui']);

/** Whether this Linux desktop has no keyring. To ask for one there could start services, or wait for an answer that never comes. */
export const hasNoKeyring = (environment: NodeJS.ProcessEnv): boolean => {
  for (const desktop of (environment.XDG_CURRENT_DESKTOP ?? '').split(':').map((name) => name.trim())) {
    if (DESKTOPS_WITH_KEYRING.has(desktop)) return false;
    if (desktop === 'LXQt') return true;
  }
  const session = environment.DESKTOP_SESSION ?? '';
  if (SESSIONS_WITH_KEYRING.has(session) || session.includes('xfce')) return false;
  if (session === 'kde4' || session === 'kde-plasma') return false;
  const isFirstKde = environment.KDE_SESSION_VERSION === undefined;
  if (session === 'kde') return isFirstKde;
  if (environment.GNOME_DESKTOP_SESSION_ID !== undefined) return false;
  if (environment.KDE_FULL_SESSION !== undefined) return isFirstKde;
  return true;
};

/** A person may have to unlock the keyring first; the application opens meanwhile and has its secrets later. */
const PATIENCE_MS = 3000;

/** The computer's keyring, and the promise that it has answered or takes too long to wait for. */
export const openKeyring = (userData: string): { readonly keyring: ComputerKeyring; readonly answered: Promise<void> } => {
  let answer: { readonly key: Uint8Array | null } | null = null;
  const ask = async (): Promise<void> => {
    const isMissing = process.platform === 'linux' && hasNoKeyring(process.env);
    const referenceFile = join(userData, 'keyring.key-reference');
    answer = { key: await keyringKey({ referenceFile, ...(isMissing && { keyring: null }) }) };
  };
  const asking = ask().catch((failure) => logger.error('The keyring could not be asked.', failure));
  return {
    keyring: { isReady: () => answer !== null, key: () => answer?.key ?? null },
    answered: Promise.race([asking, delay(PATIENCE_MS, undefined, { ref: false })]),
  };
};
