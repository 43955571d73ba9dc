import {
  type AttachmentSummary,
  attachmentKind,
  attachmentMimeTypeForName,
  attachmentPreviewKind,
} from '@tevu/contracts/ipc-attachments';

const MIME_TYPE = /^[\w!#$&^.+-]{1,100}\/[\w!#$&^.+-]{1,100}$/;
/** Formats that the name tells better than whoever sends the file. */
const isNamed = (type: string): boolean => /^(?:audio|video)\//.test(type) || ['application/zip', 'image/svg+xml'].includes(type);

/** What a file is, by its name and by the type that came with it. */
export const attachmentMetadata = (
  name: string,
  givenType = '',
): Pick<AttachmentSummary, 'kind' | 'mimeType' | 'previewKind'> => {
  const named = attachmentMimeTypeForName(name);
  const given = givenType.split(';', 1)[0]?.trim().toLowerCase() ?? '';
  const mimeType = isNamed(named) || !MIME_TYPE.test(given) ? named : given;
  return { kind: attachmentKind(mimeType), mimeType, previewKind: attachmentPreviewKind(mimeType) };
};
