import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { serializeAttachmentReference, serializeChatTagReference } from '@tevu/contracts/message-markers';
import { conversationRights } from '@tevu/ui/features/conversation/conversation-rights.ts';
import type {} from '@vitest/browser-playwright';
import '@tevu/ui/base.css';
import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ComposerView } from './composer-view.tsx';
import { type ComposerDraft, EMPTY_DRAFT } from './draft.ts';

const faye = { id: 'faye', name: 'Faye', title: '', description: 'Notes', avatarSeed: 'faye', avatarHue: null, avatarUrl: null };
const fayeTag = serializeChatTagReference('agent', 'Faye', 'faye');
let imported = 0;
const attachment = (name: string): AttachmentSummary => ({
  id: `file-${++imported}`,
  name,
  size: 5,
  kind: 'file',
  mimeType: 'text/plain',
  previewKind: 'text',
  previewUrl: `data:text/plain,${name}`,
});

const [draft, setDraft] = createSignal<ComposerDraft>(EMPTY_DRAFT);
const sent: ComposerDraft[] = [];
let givenFiles: string[] = [];
let importing: Promise<void> = Promise.resolve();
let dispose = () => {};
beforeEach(() => {
  setDraft(EMPTY_DRAFT);
  sent.length = 0;
  givenFiles = [];
  importing = Promise.resolve();
  dispose = render(
    () => (
      <ComposerView
        rights={conversationRights('agent')}
        draft={draft()}
        onDraftChange={setDraft}
        offered={{ agents: [faye], skills: [], mcpServers: [] }}
        label="Message"
        placeholder="Write"
        sendShortcut="enter"
        onSend={() => {
          sent.push(draft());
          setDraft(EMPTY_DRAFT);
        }}
        onImportFiles={async (files) => {
          await importing;
          givenFiles = await Promise.all(files.map(async (file) => `${file.name}: ${await file.text()}`));
          const attachments = files.map(({ name }) => attachment(name));
          setDraft((current) => ({ ...current, attachments: [...current.attachments, ...attachments] }));
          return attachments;
        }}
      />
    ),
    document.body,
  );
});
afterEach(() => dispose());

const field = () => page.getByRole('textbox', { name: 'Message' });
const keys = (pressed: string) => userEvent.keyboard(pressed);
const pasteFiles = (...files: File[]): void => {
  const clipboardData = new DataTransfer();
  for (const file of files) clipboardData.items.add(file);
  field()
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
};

it('writes, mentions and sends with the keyboard alone', async () => {
  await field().click();
  await keys('Ask @fa');
  await expect.element(page.getByRole('option', { name: /Faye/ })).toHaveAttribute('aria-selected', 'true');
  await keys('{Enter}about{Shift>}{Enter}{/Shift}- one{Shift>}{Enter}{/Shift}two');
  expect(draft().text).toBe(`Ask ${fayeTag} about\n- one\n- two`);
  await keys('{Control>}{Shift>}{ArrowLeft}{/Shift}b{/Control}{Enter}');
  expect(sent.map(({ text }) => text)).toEqual([`Ask ${fayeTag} about\n- one\n- **two**`]);
  expect(field().element().textContent).toBe('');
  // What was sent does not come back.
  await keys('{Control>}z{/Control}{Enter}');
  expect(draft()).toEqual(EMPTY_DRAFT);
  expect(sent).toHaveLength(1);
});

it('puts pasted files where they were pasted, and takes them along with their token', async () => {
  await field().click();
  await keys('See  now{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}');
  pasteFiles(new File(['hello'], 'log.txt'));
  await vi.waitFor(() => expect(draft().attachments).toHaveLength(1));
  const token = serializeAttachmentReference('log.txt', draft().attachments[0]?.id ?? '');
  await vi.waitFor(() => expect(draft().text).toBe(`See ${token}  now`));

  await keys('{Backspace}{Backspace}');
  expect(draft()).toMatchObject({ text: 'See  now', attachments: [] });
  await keys('{Control>}z{/Control}');
  expect(draft()).toMatchObject({ text: expect.stringContaining(token), attachments: [{ name: 'log.txt' }] });

  await keys('{Control>}a{/Control}');
  pasteFiles(new File(['new'], 'new.txt'));
  await vi.waitFor(() => expect(draft().attachments.map(({ name }) => name)).toEqual(['new.txt']));
  expect(draft().text).toBe(`${serializeAttachmentReference('new.txt', draft().attachments[0]?.id ?? '')} `);
});

it('copies words with their tokens and files, and pastes them as new files', async () => {
  const file = attachment('old.txt');
  const text = `${fayeTag} reads ${serializeAttachmentReference(file.name, file.id)}`;
  setDraft({ ...EMPTY_DRAFT, text, attachments: [file] });
  await field().click();
  const clipboardData = new DataTransfer();
  const dispatch = (type: string): boolean =>
    field()
      .element()
      .dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  await keys('{Control>}a{/Control}');
  dispatch('cut');
  expect(clipboardData.getData('text/plain')).toBe('@Faye reads old.txt');
  expect(draft()).toMatchObject({ text: '', attachments: [] });

  dispatch('paste');
  await vi.waitFor(() => expect(draft().text).toMatch(/^@\[Faye\]/));
  const [pasted] = draft().attachments;
  expect(givenFiles).toEqual(['old.txt: old.txt']);
  expect(pasted?.id).not.toBe(file.id);
  expect(draft().text).toBe(`${fayeTag} reads ${serializeAttachmentReference('old.txt', pasted?.id ?? '')}`);
});

it('takes the words of cells that come with their picture', async () => {
  await field().click();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'Rent\t900');
  clipboardData.setData('text/html', '<table><tr><td>Rent</td><td>900</td></tr></table>');
  clipboardData.items.add(new File(['x'], 'image.png', { type: 'image/png' }));
  field()
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  expect(draft()).toMatchObject({ text: 'Rent\t900', attachments: [] });
});

it('keeps the place of a pasted picture while the person writes on', async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  importing = promise;
  await field().click();
  await keys('See ');
  pasteFiles(new File(['x'], 'chart.png', { type: 'image/png' }));
  await expect.element(field().getByRole('status')).toBeVisible();
  await keys('as I saidd{Backspace}');
  expect(draft().text).toBe('See as I said');
  resolve();
  await vi.waitFor(() => expect(draft().attachments).toHaveLength(1));
  const token = serializeAttachmentReference('chart.png', draft().attachments[0]?.id ?? '');
  await vi.waitFor(() => expect(draft().text).toBe(`See ${token} as I said`));
  await keys('.');
  expect(draft().text).toBe(`See ${token} as I said.`);
  expect(field().element().querySelector('[role="status"]')).toBeNull();
});

it('cuts a whole draft with the files above it, and loses none that it cannot read', async () => {
  const [read, lost] = [attachment('read.txt'), { ...attachment('lost.txt'), previewUrl: null }];
  setDraft({ ...EMPTY_DRAFT, text: 'Both', attachments: [read, lost] });
  await field().click();
  await keys('{Control>}a{/Control}');
  const clipboardData = new DataTransfer();
  const dispatch = (type: string): boolean =>
    field()
      .element()
      .dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  dispatch('cut');
  expect(draft().text).toBe('');
  await vi.waitFor(() => expect(draft().attachments).toEqual([lost]));
  dispatch('paste');
  await vi.waitFor(() => expect(draft().text).toMatch(/^Both @\[read\.txt\].* lost\.txt$/));
  expect(draft().attachments.map(({ name }) => name)).toEqual(['lost.txt', 'read.txt']);
});
