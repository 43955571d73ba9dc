import { type AvatarFailure, AvatarFileError } from './avatar-files.ts';
import { type AvatarRenderRequest, type RenderedAvatar, renderAvatarFile } from './render-avatar.ts';

export type AvatarRenderReply =
  { readonly ok: true; readonly result: RenderedAvatar } | { readonly ok: false; readonly code: AvatarFailure };

addEventListener('message', ({ data }: MessageEvent<AvatarRenderRequest>) => {
  renderAvatarFile(data).then(
    (result) => postMessage({ ok: true, result } satisfies AvatarRenderReply),
    (failure: unknown) =>
      postMessage({
        ok: false,
        code: failure instanceof AvatarFileError ? failure.code : 'processFailed',
      } satisfies AvatarRenderReply),
  );
});
