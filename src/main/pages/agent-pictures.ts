import { fileBody } from '@tevu/shell/byte-source';
import type { SchemeHandler } from '@tevu/shell/schemes';
import type { AgentAvatars } from '../../backend/agent/roster/agent-avatars.ts';
import { NOT_FOUND } from './application-pages.ts';

/** Serves the picture that an agent has now; the address of an older one finds nothing. */
export const agentPictures =
  (avatars: AgentAvatars): SchemeHandler =>
  async ({ url }) => {
    try {
      const picture = avatars.at(url.href);
      if (picture === null) return NOT_FOUND;
      return {
        headers: { 'content-type': picture.mimeType, 'cache-control': 'private, max-age=31536000, immutable' },
        body: await fileBody(picture.path),
      };
    } catch {
      return NOT_FOUND;
    }
  };
