import { type DocumentPreview, noDocumentPreview } from '../../backend/neighbours/document-preview.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly documents: DocumentPreview;
  }
}

export const builders = {
  // TODO(documents): convert documents of word processors for their preview.
  documents: () => noDocumentPreview,
} satisfies Builders;
