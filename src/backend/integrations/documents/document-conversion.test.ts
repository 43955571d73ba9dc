import { buffer } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { ZipFile } from 'yazl';
import { DocumentConversion } from './document-conversion.ts';

const WORDS = '<w:p><w:r><w:t>Three queries</w:t></w:r></w:p>';
const documentOf = (body: string, more?: Buffer): Promise<Buffer> => {
  const zip = new ZipFile();
  const add = (name: string, xml: string) => zip.addBuffer(Buffer.from(`<?xml version="1.0"?>${xml}`), name);
  const relations = 'http://schemas.openxmlformats.org/package/2006/relationships';
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument';
  add(
    '_rels/.rels',
    `<Relationships xmlns="${relations}"><Relationship Id="a" Type="${office}" Target="word/document.xml"/></Relationships>`,
  );
  const words = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
  add('word/document.xml', `<w:document xmlns:w="${words}"><w:body>${body}</w:body></w:document>`);
  if (more) zip.addBuffer(more, 'word/media/bomb.bin');
  zip.end();
  return buffer(zip.outputStream);
};

test.each([
  ['a document', () => documentOf(WORDS), '<p>Three queries</p>'],
  ['one that would fill the memory', () => documentOf(WORDS, Buffer.alloc(201 * 1024 ** 2)), null],
  ['something else', async () => Buffer.from('no document'), null],
])('converts %s', async (_name, make, html) => {
  const documents = new DocumentConversion();
  onTestFinished(() => documents.dispose());
  expect(await documents.convert(await make())).toBe(html);
});
