/*
 * A single request, open only to the bridge itself, that turns an import into attachments.
 */
import { decodeAttachmentImport, decodeAttachments } from '../attachment-imports.ts';
import { request } from './endpoint.ts';

export const attachmentImportsEndpoints = {
  importAttachments: request('scoped', 'bridge', { payload: decodeAttachmentImport, answer: decodeAttachments }),
} as const;
