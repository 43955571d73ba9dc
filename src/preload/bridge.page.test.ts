/*
 * Runs the preload's bridge against a main process played by the test, with no real transport.
 * `openBridge` wires a `ServerSelection`, a `FileImports` and `createBridge` to an in-memory
 * transport, whose requests are answered from a table and whose events are sent with `tell`. One
 * test follows server lists that arrive valid, unreadable, outdated and after unsubscribing. The
 * other drops files on a document and follows them through the import to the events that the page
 * receives.
 */
import type { AttachmentImportEvent, PageFile } from '@tevu/contracts/attachment-imports';
import { ATTACHMENT_LIMITS } from '@tevu/contracts/input-limits';
import type { ServerSummary } from '@tevu/contracts/servers';
import { matchingSourceKeys } from '@tevu/i18n/source-recognition';
import { expect, it, vi } from 'vitest';
import { createBridge } from './create-bridge.ts';
import { FileImports } from './file-imports.ts';
import { listenForGivenFiles } from './given-files.ts';
import { ServerSelection } from './server-selection.ts';

const server = (id: string, active: boolean, activeRevision: number): ServerSummary => ({
  id,
  name: id,
  kind: id === 'local' ? 'local' : 'remote',
  state: 'online',
  active,
  activeRevision,
  role: null,
  apiUrl: null,
  logoUrl: null,
  remoteDesktopAvailable: false,
  notificationLevel: 'all',
  notificationsMuted: false,
  notificationsMutedUntil: null,
  compatibility: null,
  issue: null,
});
/**
 * `serversAt(3, 'north')` gives `local` inactive and `north` active, both at revision 3. The
 * selection reads the revision from the active entry alone.
 */
const serversAt = (revision: number, activeId: string) => ['local', 'north'].map((id) => server(id, id === activeId, revision));

/** A main process of which the test writes every word. */
const openBridge = (answers: Record<string, (...values: never[]) => unknown>) => {
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  const transport = {
    // A channel without an entry in `answers` resolves to undefined instead of failing.
    request: async (channel: string, ...values: readonly unknown[]) => answers[channel]?.(...(values as never[])),
    listen: (channel: string, listener: (value: unknown) => void) => {
      const heard = listeners.get(channel) ?? new Set();
      listeners.set(channel, heard.add(listener));
      return () => heard.delete(listener);
    },
    // An empty path makes `FileImports` read the bytes and send them, so the prefix `disk` decides
    // which way a file travels.
    pathForFile: async (file: object) => ((file as PageFile).name.startsWith('disk') ? `/home/${(file as PageFile).name}` : ''),
  };
  const selection = new ServerSelection(null, () => transport.request('servers:list'));
  const imports = new FileImports(transport, () => selection.serverId);
  const report = vi.fn<(failure: Error) => void>();
  const bridge = createBridge({ transport, selection, report }, imports);
  // As in the real preload, one listener is there from the start, so the selection moves even in a
  // test that never subscribes.
  bridge.servers.onEvent(() => {});
  const tell = (channel: string, value: unknown) => {
    for (const listener of listeners.get(channel) ?? []) listener(value);
  };
  return { bridge, imports, report, tell };
};

it('reads a state again when news of it cannot be read, and tells what failed without its content', async () => {
  const { bridge, report, tell } = openBridge({ 'servers:list': () => serversAt(3, 'north') });
  const heard: (string | undefined)[] = [];
  const stop = bridge.servers.onEvent((servers) => heard.push(servers.find(({ active }) => active)?.id));
  tell('servers:event', serversAt(2, 'local'));
  // The first entry is no server, so decoding fails for the whole list and the listener asks
  // `servers:list`, which answers with revision 3 and `north`.
  tell('servers:event', [{ secret: 'word' }, ...serversAt(4, 'nobody')]);
  await vi.waitFor(() => expect(heard).toEqual(['local', 'north']));
  // An older list than the one that is known changes nothing.
  tell('servers:event', serversAt(1, 'local'));
  stop();
  tell('servers:event', serversAt(9, 'local'));
  // The third `north` comes from the list of revision 1: the listener is still called, but with
  // the newest known list. Revision 9 came after `stop`.
  expect(heard).toEqual(['local', 'north', 'north']);
  const told = report.mock.calls.map(([failure]) => failure.message);
  // Both listeners decode for themselves and report the same failure, hence the sets. The whole
  // message is compared, so `secret` or its value cannot slip in.
  expect(new Set(told)).toEqual(new Set(['An event of servers:event could not be read: Invalid active server snapshot.']));
});

it('imports the files that a person gives, in their order, for the server that the page showed', async () => {
  let release = (): void => {};
  const { bridge, imports, tell } = openBridge({
    'attachmentImports:importAttachments': async ({ serverId, payload }: { serverId: string; payload: ImportPayload }) => {
      // Holds the answer back, so that the shown server can change while the import is under way.
      await new Promise<void>((resolve) => {
        release = resolve;
      });
      // Paths come first, then data, as in the payload: `/home/disk-a`, `/home/disk-b`,
      // `local:pasted:2`. The expected order below therefore proves that `FileImports` sorts them
      // back.
      const names = [
        ...payload.paths,
        ...payload.data.map(({ name, bytes }) => `${serverId}:${name.slice(0, 6)}:${bytes.length}`),
      ];
      return names.map((name) => ({
        id: name,
        name,
        size: 1,
        kind: 'file',
        mimeType: '',
        previewKind: 'none',
        previewUrl: null,
      }));
    },
  });
  const host = document.createElement('div');
  document.body.replaceChildren(host);
  listenForGivenFiles(window, imports);
  const given = (...files: File[]): DataTransfer => {
    const transfer = new DataTransfer();
    for (const file of files) transfer.items.add(file);
    return transfer;
  };
  const drop = (dataTransfer: DataTransfer) =>
    host.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  const files = given(new File(['1'], 'disk-a'), new File(['22'], ''), new File(['3'], 'disk-b'));

  // Nothing takes attachments yet, but the page must not make way for the file either.
  expect(drop(files)).toBe(false);
  const events: AttachmentImportEvent[] = [];
  bridge.agent.onAttachmentImport((event) => events.push(event));
  drop(files);
  // The import took its server when the files were dropped, so this move to `north` must not show
  // in its events.
  tell('servers:event', serversAt(1, 'north'));
  // `release` does nothing until the request has reached the handler, so it is called again on
  // each try.
  await vi.waitFor(() => {
    release();
    expect(events).toHaveLength(2);
  });
  expect(events.map(({ type, serverId }) => [type, serverId])).toEqual([
    ['started', 'local'],
    ['completed', 'local'],
  ]);
  expect(events[1]).toMatchObject({
    requestId: events[0]?.requestId,
    attachments: [{ name: '/home/disk-a' }, { name: 'local:pasted:2' }, { name: '/home/disk-b' }],
  });

  const huge: PageFile = {
    name: 'film.mov',
    type: '',
    size: ATTACHMENT_LIMITS.fileBytes + 1,
    // The size alone must rule the file out, before anything is loaded into memory.
    arrayBuffer: () => expect.unreachable('nothing of it is read'),
  };
  // Can be awaited without `release`: no file is left to send, so no request is made and the
  // import ends in an `error` event.
  await bridge.agent.importFiles([huge]);
  const many = Array.from({ length: 11 }, (_, index) => new File([], `disk-${index}`));
  // Not awaited, because the request ends only when `release` is called below.
  void bridge.agent.importFiles([huge, ...many]);
  await vi.waitFor(() => {
    release();
    expect(events).toHaveLength(6);
  });
  // Of the eleven small files ten are taken. The eleventh is over the count, but the message about
  // `film.mov` came first and is kept.
  expect(events[5]).toMatchObject({ type: 'completed', attachments: { length: 10 } });
  const messages = events.flatMap((event) => ('message' in event ? [event.message ?? ''] : []));
  expect(messages).toEqual(['film.mov is larger than 100 MB.', 'film.mov is larger than 100 MB.']);
  // The sentence must keep a wording that the translations recognise.
  expect(matchingSourceKeys(messages[0] ?? '')).toEqual(['error.attachment.largerThan']);
});

interface ImportPayload {
  readonly paths: string[];
  readonly data: { readonly name: string; readonly bytes: Uint8Array }[];
}
