/*
 * Tries from three sides to get more out of the application than a page is due. A foreign page
 * runs in frames with different sandboxes, the application's own page forges a request for a local
 * file, and addresses are opened by script and by click. The outcome is read from outside the page
 * under test as well: from settings, page addresses, refusals, and the record of what reached the
 * system's opener.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { IPC_ENDPOINTS } from '@tevu/contracts/ipc-endpoints';
import { channelOf } from '@tevu/contracts/ipc-endpoints/endpoint';
import { expect, onTestFinished, test } from 'vitest';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { recordingOpener } from './support/recording-opener.ts';

declare const tevu: BridgeObject;

/**
 * Derived from the contracts, so a new endpoint is tried by the foreign page without a change
 * here.
 */
const CHANNELS = Object.entries(IPC_ENDPOINTS).flatMap(([group, endpoints]) =>
  Object.keys(endpoints).map((key) => channelOf(group, key)),
);

/**
 * Looks for any way to the main process that its window offers beyond those of every web page, sends every request there is
 * through it, and tries to leave its frame. Reports to the page around it what it found.
 */
const HOSTILE = `<!doctype html><script>
  const plain = document.createElement('iframe');
  document.documentElement.append(plain);
  const usual = new Set(Object.getOwnPropertyNames(plain.contentWindow ?? {}));
  const found = Object.getOwnPropertyNames(window).filter((name) => !usual.has(name) && /^_|tevu/i.test(name));
  for (const name of found) {
    if (typeof window[name] !== 'function') continue;
    for (const channel of ${JSON.stringify(CHANNELS)}) {
      const request = { kind: 'request', id: 1, channel, values: [{ language: 'fr' }] };
      try { window[name](JSON.stringify(request)); } catch {}
    }
  }
  const reached = [];
  const attempt = (name, action) => { try { if (action()) reached.push(name); } catch {} };
  attempt('bridge of the window', () => top.tevu);
  attempt('window', () => window.open('https://foreign.example/window'));
  attempt('navigation', () => { top.location.href = 'https://foreign.example/navigation'; });
  attempt('download', () => {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob(['harm']));
    link.download = 'harm.txt';
    link.click();
  });
  parent.postMessage({ found, reached }, '*');
</script>`;

const serveHostilePage = async (): Promise<string> => {
  const server = createServer((_request, response) => response.setHeader('content-type', 'text/html').end(HOSTILE));
  // Port 0 lets the system pick a free port, which the returned address then names.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // `close` by itself waits for open connections to end, and the browser may keep some alive.
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
};

test('a frame with a foreign page reaches no request, and leaves neither its frame nor the application', async () => {
  const address = await serveHostilePage();
  await using application = await startApplication();
  const { page } = application;
  const before = page.url();
  const language = await page.evaluate(() => tevu.getAppLanguagePreference());
  // With null the frame gets no sandbox at all. The second value permits scripts only, so the
  // browser itself holds back windows, navigation and downloads. The third permits those too,
  // which leaves it to the application to stop them.
  for (const sandbox of [null, 'allow-scripts', 'allow-scripts allow-popups allow-top-navigation allow-downloads']) {
    // The listener is in place before the frame is added, so the report cannot come too early, and
    // `once` gives each round its own. The values are written into the script as JSON: for null
    // the condition reads `null !== null`, and the attribute stays unset.
    const report = await page.evaluate(`new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true });
      const frame = document.createElement('iframe');
      if (${JSON.stringify(sandbox)} !== null) frame.sandbox = ${JSON.stringify(sandbox)};
      frame.src = ${JSON.stringify(address)};
      document.body.append(frame);
    })`);
    // `reached` names only attempts that returned something. The navigation returns nothing, so
    // the page addresses compared at the end have to tell about it.
    expect(report).toEqual({ found: [], reached: [] });
  }
  // Each request of the foreign page carried the language `fr`; an unchanged preference shows that
  // none of them set it.
  expect(await page.evaluate(() => tevu.getAppLanguagePreference())).toEqual(language);
  expect(application.pages.map((each) => each.url())).toEqual([before]);
});

test('a page whose scripts were taken over takes no file that the person did not give it', async () => {
  await using application = await startApplication();
  const path = join(application.userData, 'local-account.json');
  // The files that agents work on are shown, but no page decides alone what lies elsewhere.
  const { id: agentId } = await AgentUnderTest.create(application, 'Otto');
  const read = (file: string) => askAgents(application, 'previewWorkspaceFile', { agentId, path: file, isUnasked: true });
  await expect(read(path)).rejects.toThrow('This file holds keys or sign-ins');
  // This test file exists, so the refusal is not about a missing file. It has another reason than
  // the one above: nothing has shown this path to the person.
  await expect(read(import.meta.filename)).rejects.toThrow('was not shown');

  const request = {
    channel: 'attachmentImports:importAttachments',
    values: [{ serverId: 'local', payload: { paths: [path], data: [] } }],
  };
  // The bridge writes its messages with what the page has.
  const asked = application.page.evaluate((forged) => {
    const { stringify } = JSON;
    // Only messages with a channel are changed. The spread replaces `channel` and `values` and
    // keeps all other fields, so the refusal of the forged request comes back as the answer to
    // `getAppInfo`.
    JSON.stringify = (message: object) => stringify('channel' in message ? { ...message, ...forged } : message);
    return tevu.getAppInfo();
  }, request);
  await expect(asked).rejects.toThrow('Invalid attachment path.');
});

test('only web and mail addresses that a person clicks reach the system', async () => {
  const { environment, opened } = await recordingOpener();
  await using application = await startApplication({ environment });
  const { page } = application;
  const before = page.url();
  // Neither this nor the next call comes from a click, so `by-itself` may appear neither among the
  // opened addresses nor as the address of a page.
  await page.evaluate(`location.href = 'https://foreign.example/by-itself'`);
  await page.evaluate(`void window.open('https://foreign.example/by-itself')`);
  const links = ['file:///etc/passwd', 'ssh://foreign.example', 'mailto:somebody@example.com', 'https://foreign.example/clicked'];
  for (const address of links) {
    await page.evaluate(
      `document.body.insertAdjacentHTML('afterbegin', '<a id="out" href="${address}" target="_blank">out</a>')`,
    );
    await page.locator('#out').click();
    // The next link has the same id, and the locator accepts a single match only.
    await page.evaluate(`document.getElementById('out').remove()`);
  }
  // Compares the whole list, so the `file:` and `ssh:` links must be absent. It is in alphabetical
  // order, not in that of the clicks.
  await expect.poll(opened).toEqual(['https://foreign.example/clicked', 'mailto:somebody@example.com']);
  expect(application.pages.map((each) => each.url())).toEqual([before]);
  // The bridge call keeps to the same rule as a click.
  await expect(page.evaluate(() => tevu.openUrl('file:///etc/passwd'))).rejects.toThrow('Invalid address.');
});
