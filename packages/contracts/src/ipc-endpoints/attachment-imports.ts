import { request } from './endpoint.ts';

export const attachmentImportsEndpoints = {
  importAttachments: request('scoped', 'bridge'),
} as const;
