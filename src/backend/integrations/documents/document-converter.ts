// Run as a process of its own: turns one Word document, which anybody may have made, into HTML, and answers that.
import mammoth from 'mammoth';
import { assertSafeArchive } from './safe-archive.ts';

export type ConverterAnswer = { readonly html: string } | { readonly error: 'unsafe-archive' | 'conversion-failed' };

const convert = async (document: Uint8Array): Promise<ConverterAnswer> => {
  const buffer = Buffer.from(document);
  try {
    await assertSafeArchive(buffer);
  } catch {
    return { error: 'unsafe-archive' };
  }
  try {
    const { value } = await mammoth.convertToHtml({ buffer });
    return { html: value };
  } catch {
    return { error: 'conversion-failed' };
  }
};

process.once('message', async (document: Uint8Array) => {
  const answer = await convert(document);
  // The application ends this process once it has the answer.
  process.send!(answer);
});
