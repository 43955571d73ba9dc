import { existsSync, mkdirSync, readdirSync, readFileSync, realpathSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { openPromise } from 'yauzl';
import { ThreadFiles } from '../agent/turn-steps/touched-paths.ts';
import { addThread, temporaryConversations } from '../conversations/testing/temporary-conversations.ts';
import { runCauseEffect as run } from '../core/effect-boundary.ts';
import { temporaryFolder } from '../core/testing/temporary-folder.ts';
import { createMailboxStore } from '../mailbox/mailbox-store.ts';
import { silentHooks } from '../mailbox/testing/silent-hooks.ts';
import { AgentFiles } from './agent-files.ts';
import { answerFilePaths } from './answer-paths.ts';
import { writeArchive } from './attachment-archive.ts';
import { AttachmentFiles } from './attachment-files.ts';
import { attachmentMetadata } from './attachment-metadata.ts';
import { sanitizeName, uniqueName } from './file-names.ts';
import { isPlainText, localFilePreview } from './file-preview.ts';
import { GeneratedAttachments } from './generated-attachments.ts';
import { RemoteFileCache } from './remote-file-cache.ts';
import { workspacePathFromInput } from './workspace-paths.ts';

test.each([
  ['../../.hidden name?.txt', '.hidden name-.txt'],
  ['.env', '.env'],
  ['Plan 🏴󠁧󠁢󠁥󠁮󠁧󠁿 👩‍💻 [v2] (final).md', 'Plan 🏴󠁧󠁢󠁥󠁮󠁧󠁿 👩‍💻 [v2] (final).md'],
  ['invoice\u202etxt.exe\u0007', 'invoice-txt.exe-'],
  ['...', 'attachment'],
  ['/a/b/', 'b'],
  ['nul.txt', '_nul.txt'],
  ['हिन्दी नोट.md', 'हिन्दी नोट.md'],
  ['Re\u0301sume\u0301.pdf', 'Résumé.pdf'],
  [`${'a'.repeat(300)}.pdf`, `${'a'.repeat(176)}.pdf`],
  [`${'雨'.repeat(179)}.png`, `${'雨'.repeat(78)}.png`],
])('the file %s is kept as %s', (given, kept) => {
  expect(sanitizeName(given)).toBe(kept);
});

test('names that differ in case only are one, and types follow names where these tell more', () => {
  const used = new Set(['report.txt', 'readme', 'readme-2']);
  expect([uniqueName('Report.txt', used), uniqueName('README', used)]).toEqual(['Report-2.txt', 'README-3']);
  expect(attachmentMetadata('logo.svg', 'image/png')).toEqual({ kind: 'file', mimeType: 'image/svg+xml', previewKind: 'image' });
  expect(attachmentMetadata('chart', 'Image/PNG; q=1')).toEqual({ kind: 'image', mimeType: 'image/png', previewKind: 'image' });
  expect(attachmentMetadata('a.bin', 'x\r\nset-cookie: a')).toMatchObject({ mimeType: 'application/octet-stream' });
});

test('keeps copies in folders of their own, all or none, and removes nothing else', async () => {
  const home = realpathSync(await temporaryFolder());
  const root = join(home, 'Transfers');
  const files = new AttachmentFiles({ folder: root });
  await run(files.initialize());
  const outside = join(home, 'mine.txt');
  writeFileSync(outside, 'mine');
  const data = [{ name: 'mine.txt', mimeType: '', bytes: Buffer.from('other') }];
  const kept = await run(files.prepareDrafts([outside], data));
  expect(kept.map(({ name, size, path }) => [name, size, readFileSync(path, 'utf8')])).toEqual([
    ['mine.txt', 4, 'mine'],
    ['mine-2.txt', 5, 'other'],
  ]);
  expect(statSync(kept[0]!.path).mode & 0o077).toBe(0);

  await expect(run(files.prepareDrafts([outside, join(home, 'gone.txt')], []))).rejects.toThrow('no longer available');
  await expect(run(files.prepareDrafts([home], []))).rejects.toThrow('is a folder');
  expect(readdirSync(root)).toHaveLength(2);

  symlinkSync(home, join(root, 'link'));
  for (const path of [outside, join(root, 'link', 'mine.txt'), join(root, '..', 'mine.txt'), root, join(root, 'gone', 'x')]) {
    await run(files.removeFile(path));
  }
  expect(readFileSync(outside, 'utf8')).toBe('mine');
  await run(files.removeFile(kept[0]!.path));
  expect(readdirSync(root).sort()).toEqual([kept[1]!.id, 'link'].sort());
});

/** An agent's workspace with links in every direction. */
const workspace = async () => {
  const home = realpathSync(await temporaryFolder());
  const places = { workspace: join(home, 'Agents', 'agent-1'), shared: join(home, 'Shared'), secret: join(home, 'secret') };
  for (const place of [...Object.values(places), join(places.workspace, 'notes')]) mkdirSync(place, { recursive: true });
  writeFileSync(join(places.workspace, 'notes', 'a.md'), 'a');
  writeFileSync(join(places.shared, 'plan.md'), 'plan');
  writeFileSync(join(places.secret, 'key.pem'), 'key');
  symlinkSync(places.secret, join(places.workspace, 'away'));
  symlinkSync(join(places.secret, 'key.pem'), join(places.shared, 'key.pem'));
  symlinkSync(join(places.workspace, 'notes'), join(places.workspace, 'within'));
  const touched = new ThreadFiles();
  const agents = { list: () => [{ id: 'agent-1', threadId: 'chat', workspacePath: places.workspace }] };
  return { ...places, touched, files: new AgentFiles({ agents, sharedRoot: places.shared, touched }) };
};

test('finds what agents mean, and lets nothing lead out of their folders', async () => {
  const { files, secret, shared, touched, workspace: root } = await workspace();
  const note = join(root, 'notes', 'a.md');
  const found = (path: string) => run(files.workspaceFile('agent-1', path)).then((file) => [file.path, file.insideWorkspace]);
  const spellings = [
    ...[
      'notes/a.md',
      './notes//a.md:12:5',
      'notes\\a.md',
      'notes/a%2Emd',
      'notes/a.md#L3-9',
      'within/a.md',
      ` ${note} `,
      `file://${note}`,
    ],
    ...['Tevu/Agents/agent-1/notes/a.md', '~/Tevu/Bots/bot-1/notes/a.md', '/moved/Tevu/Agents/agent-1/notes/a.md'],
  ];
  for (const path of spellings) expect(await found(path), path).toEqual([note, true]);
  touched.record('chat', [join(root, 'notes', 'a.md')]);
  expect(await found('a.md')).toEqual([note, true]);
  expect(workspacePathFromInput(root, 'agent-1', '~/x.pdf')).toBe(join(homedir(), 'x.pdf'));

  // the person may look at it, but knows that it lies elsewhere
  expect(await found('away/key.pem')).toEqual([join(secret, 'key.pem'), false]);
  const hostile = [
    'away/key.pem',
    '../../secret/key.pem',
    join(secret, 'key.pem'),
    '../agent-1/../../secret/key.pem',
    'key.pem',
    'notes',
  ];
  for (const path of hostile) await expect(run(files.openForAgent('agent-1', path)), path).rejects.toThrow();
  for (const path of ['key.pem', '../secret/key.pem', join(secret, 'key.pem'), 'Shared/../../secret/key.pem']) {
    await expect(run(files.sharedFile(path)), path).rejects.toThrow();
  }
  for (const path of ['away', '..', '/']) await expect(run(files.workspaceDirectory('agent-1', path)), path).rejects.toThrow();
  // Whoever writes to this link makes the file to which it leads.
  symlinkSync(join(secret, 'new.md'), join(root, 'promise.md'));
  const reach = ['notes/new.md', 'away/new.md', '../x', 'notes/../../x', 'promise.md'].map((path) =>
    files.pathWithinReach('agent-1', join(root, path)),
  );
  expect(reach).toEqual([true, false, false, false, false]);

  // So begins the name of another computer, which gets to know who looks there. The agent's own folder may lie on one.
  const away = `/${join(secret, 'key.pem')}`;
  touched.record('chat', [away]);
  for (const path of [away, away.replaceAll('/', '\\'), 'key.pem']) await expect(found(path), path).rejects.toThrow('not exist');
  expect(files.pathWithinReach('agent-1', away)).toBe(false);
  expect(await found(`/${note}`)).toEqual([note, true]);

  const plan = await run(files.openForAgent('agent-1', '~/Tevu/Shared/plan.md'));
  expect([plan.path, await plan.file.readFile('utf8')]).toEqual([join(shared, 'plan.md'), 'plan']);
  await plan.file.close();
  expect(await run(files.workspaceDirectory('agent-1', ''))).toMatchObject({
    path: '.',
    parentPath: null,
    entries: [{ path: './notes', kind: 'directory' }, { path: './within' }],
  });
  expect(await run(files.workspaceDirectory('agent-1', './notes'))).toMatchObject({ parentPath: '.', entries: [{ size: 1 }] });
});

test('an answer gets the files that it names, once', async () => {
  const text = (path: string) =>
    `Here is \`${path}/chart.png\`, see file://${path}/chart.png or ${path}/chart.png. Code: ${path}/a.ts, https://example.org/b.png`;
  expect(answerFilePaths(text('/w'))).toEqual(['/w/chart.png']);

  const { files: agentFiles, workspace: root } = await workspace();
  writeFileSync(join(root, 'chart.png'), 'picture');
  const { database, queries, runtime } = await temporaryConversations(['agent-1']);
  const files = new AttachmentFiles({ folder: join(dirname(root), 'Transfers') });
  const mailbox = createMailboxStore({ database, files, hooks: silentHooks });
  const generated = new GeneratedAttachments({ files, agentFiles, mailbox, conversations: runtime });
  addThread(database, 'chat', 'agent-1');
  const answer = {
    id: 'answer',
    turnId: 'turn',
    author: 'assistant',
    text: text(root),
    createdAt: '2026',
    status: 'completed',
  } as const;
  const place = { agentId: 'agent-1', threadId: 'chat' };
  runtime.change(place, {}, (snapshot) => void snapshot.messages.push({ ...answer }));
  await run(generated.attachAnswerFiles({ ...place, turnId: 'turn' }));
  await run(generated.attachAnswerFiles({ ...place, turnId: 'turn' }));
  const [stored] = queries.readConversationMessages('agent-1', 'chat', ['answer']);
  expect(stored?.attachments).toMatchObject([{ name: 'chart.png', kind: 'image', size: 7 }]);
  const copy = mailbox.resolveAttachment(stored?.attachments?.[0]?.id ?? '');
  expect(await readFile(copy?.path ?? '', 'utf8')).toBe('picture');

  const refused = generated.add(place, [{ name: 'x.txt', bytes: Buffer.from('x') }], {}, () => {
    throw new Error('No.');
  });
  await expect(run(refused)).rejects.toThrow('No.');
  expect(readdirSync(join(dirname(root), 'Transfers'))).toHaveLength(1);
});

test('a preview reads as much of a file as it shows', async () => {
  const folder = await temporaryFolder();
  const documents = { convert: async () => '<p>Hi</p>' };
  const preview = (name: string, content: string | Uint8Array, more: { size?: number; maxBytes?: number } = {}) => {
    const path = join(folder, name);
    writeFileSync(path, content);
    const { size = Buffer.byteLength(content), ...options } = more;
    const pageOf = (type: string) => (type === 'text/html' ? 'page' : null);
    return localFilePreview({ path, name, size }, { documents, pageOf, ...options });
  };
  const limit = 524_288;
  expect(await preview('a.txt', 'x'.repeat(limit))).toMatchObject({ previewKind: 'text', bytes: { length: limit } });
  expect(await preview('a.txt', 'x'.repeat(limit + 1))).toMatchObject({ truncated: true, bytes: { length: limit } });
  expect(await preview('a.txt', 'grown', { size: 3, maxBytes: 3 })).toMatchObject({ previewKind: 'none', bytes: null });
  expect(await preview('a.png', 'grown', { size: 3 })).toMatchObject({ previewKind: 'none' });
  expect(await preview('page.html', '<p>')).toMatchObject({ mimeType: 'text/html', pageUrl: 'page' });
  expect(await preview('words', 'plain words')).toMatchObject({ previewKind: 'text' });
  expect(await preview('program', Buffer.from([0x7f, 0x45, 0, 1]))).toMatchObject({ previewKind: 'none' });
  expect(await preview('letter.docx', 'zip')).toMatchObject({ previewKind: 'docx', bytes: null, html: '<p>Hi</p>' });
  expect(isPlainText(Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]))).toBe(false);
});

test('copies of remote files go with their age, and with their server', async () => {
  const folder = join(await temporaryFolder(), 'remote');
  const cache = new RemoteFileCache({ folder });
  const keep = (serverId: string, name: string) => cache.keep(serverId, '../id', { name, bytes: Buffer.from('x') });
  const [first, second] = [await keep('one', '../../a.pdf'), await keep('two', 'b.pdf')];
  expect([basename(first), first.startsWith(folder), await keep('one', 'a.pdf')]).toEqual(['a.pdf', true, first]);
  await cache.keepServers(['two']);
  expect([existsSync(first), existsSync(second)]).toEqual([false, true]);
  await cache.sweep();
  expect(existsSync(second)).toBe(true);
  await cache.sweep(Date.now() + 8 * 86_400_000);
  expect(existsSync(second)).toBe(false);
});

test('an archive keeps every file under a name of its own, or nothing stays', async () => {
  const folder = await temporaryFolder();
  const entry = (name: string, content: string, size = content.length) => ({
    name,
    size,
    read: async function* () {
      yield Buffer.from(content);
    },
  });
  const limits = {
    fileBytes: 10,
    totalBytes: 12,
    fileTooLarge: (name: string) => `${name} is large`,
    totalTooLarge: 'All are large',
  };
  const place = join(folder, 'all.zip');
  await writeArchive(place, [entry('a.txt', 'one'), entry('A.txt', 'two'), entry('../a.txt', 'three')], limits);
  const names: string[] = [];
  const archive = await openPromise(place);
  for await (const { fileName, uncompressedSize } of archive.eachEntry()) names.push(`${fileName} ${uncompressedSize}`);
  expect(names).toEqual(['./a.txt 3', './A (2).txt 3', './a (3).txt 5']);

  const write = (...entries: ReturnType<typeof entry>[]) => writeArchive(join(folder, 'no.zip'), entries, limits);
  await expect(write(entry('grown.txt', 'x'.repeat(11), 1))).rejects.toThrow('grown.txt is large');
  await expect(write(entry('a', 'x'.repeat(9)), entry('b', 'x'.repeat(9)))).rejects.toThrow('All are large');
  expect(readdirSync(folder)).toEqual(['all.zip']);
});
