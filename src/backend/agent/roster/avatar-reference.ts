/** How an agent's record names its uploaded picture: the address at which pages load it. */
import { isSchemeAddress, schemeAddress } from '@tevu/contracts/custom-schemes';
import { uuid } from '@tevu/contracts/decoder-kit';
import { isString } from '@tevu/contracts/runtime-values';
import { type AvatarMimeType, isAvatarMimeType } from '../../account/avatar-image.ts';

export interface AvatarReference {
  /** Another one for each upload, so that no page shows an old picture. */
  readonly version: string;
  readonly mimeType: AvatarMimeType;
}

export const avatarAddress = (agentId: string, { version, mimeType }: AvatarReference): string =>
  schemeAddress('avatar', `agent/${encodeURIComponent(agentId)}?${new URLSearchParams({ v: version, type: mimeType })}`);

/** Null for anything but a picture of this very agent. */
export const parseAvatarAddress = (agentId: string, address: unknown): AvatarReference | null => {
  if (!isString(address) || !isSchemeAddress('avatar', address)) return null;
  const { pathname, searchParams } = new URL(address);
  const version = searchParams.get('v');
  const mimeType = searchParams.get('type');
  return pathname === `/agent/${encodeURIComponent(agentId)}` && uuid.is(version) && isAvatarMimeType(mimeType)
    ? { version, mimeType }
    : null;
};
