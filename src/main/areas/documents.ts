import { DocumentConversion } from '../../backend/integrations/documents/document-conversion.ts';
import type { Application, Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly documents: DocumentConversion;
  }
}

export const builders = {
  documents: ({ teardown }: Application) => {
    const documents = new DocumentConversion();
    teardown.push('programs', 'the conversion of documents', () => documents.dispose());
    return documents;
  },
} satisfies Builders;
