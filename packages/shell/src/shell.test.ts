import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PageTransport } from '@tevu/contracts/page-transport';
import { type Browser, type CDPSession, chromium, type Page as Tab } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { fileBody } from './byte-source.ts';
import type { PageWindow } from './page-window.ts';
import { DevToolsSession } from './pipe.ts';
import { type LeaveAttempt, type PageRequest, type Shell, startShell } from './shell.ts';

const APP = 'https://app.tevu-app.internal';
const FILES = 'https://files.tevu-app.internal';
const FRAMES = 'https://frames.tevu-app.internal';
const STRANGERS = 'https://strangers.tevu-app.internal';
const folder = mkdtempSync(join(tmpdir(), 'tevu-shell-'));
const PAGE = `<!doctype html><title>Tevu</title><input type="file" id="choose" multiple>
<a id="inside" href="/inside">inside</a> <a id="out" href="https://example.com/out">out</a>
<a id="mail" href="mailto:person@example.com">mail</a> <a id="beside" target="_blank" href="/beside">beside</a>`;

/** The bridge script of these tests hands the transport to the page as it is. */
declare const tevu: PageTransport;
declare const heard: unknown[][];
const PAGE_SCRIPT = `globalThis.tevu = tevuTransport;
globalThis.heard = [];
tevuTransport.listen('event', (...values) => heard.push(values));`;

let leaves: Omit<LeaveAttempt, 'page'>[] = [];
let requests: PageRequest[] = [];
let shell: Shell;
let window: PageWindow;
/** A test's own way into the browser, as a person's hand: the debugging port. */
let browser: Browser;
let tab: Tab;
let devTools: CDPSession;
let binding: string;

beforeAll(async () => {
  const profile = join(folder, 'profile');
  shell = await startShell({
    browser: process.env.TEVU_BROWSER ?? '/usr/bin/chromium',
    profile,
    headless: true,
    windowClass: 'Tevu',
    pageOrigins: [APP],
    permissions: ['clipboard-read', 'clipboard-write'],
    pageScript: PAGE_SCRIPT,
    onRequest: (request) => {
      requests.push(request);
      if (request.channel === 'fail') throw new Error('Not today.');
      return request.values;
    },
    onLeave: ({ address, userGesture }) => leaves.push({ address, userGesture }),
    debugPort: 0,
  });
  const policy = `default-src 'self' 'unsafe-inline' ${FILES} ${FRAMES} https:; connect-src 'self' ${FILES} ${shell.schemes.transferOrigin}`;
  shell.schemes.handle(APP, ({ url }) => {
    if (url.pathname === '/broken') throw new Error('broken');
    return { headers: { 'content-type': 'text/html', 'content-security-policy': policy }, body: PAGE };
  });
  shell.schemes.handle(FRAMES, () => ({ headers: { 'content-type': 'text/html' }, body: PAGE }));
  shell.schemes.handle(FILES, async () => ({
    headers: { 'access-control-allow-origin': APP, 'access-control-allow-headers': 'range' },
    body: await fileBody(join(folder, 'long')),
  }));
  const commands = vi.spyOn(DevToolsSession.prototype, 'send');
  window = await shell.windows.open({ bounds: { width: 800, height: 600 } });
  const [, added] = commands.mock.calls.find(([method]) => method === 'Runtime.addBinding')!;
  binding = (added as unknown as { name: string }).name;
  commands.mockRestore();
  await window.load(`${APP}/`);
  const [port] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n');
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  tab = browser.contexts()[0]!.pages()[0]!;
  devTools = await tab.context().newCDPSession(tab);
});
const addFrame = (address: string) =>
  tab.evaluate(`document.body.append(Object.assign(document.createElement('iframe'), { src: ${JSON.stringify(address)} }))`);

let visits = 0;
beforeEach(async () => {
  const address = `${APP}/?${++visits}`;
  await window.load(address);
  // the test's own hand notices a new document a little later
  await expect.poll(() => tab.url()).toBe(address);
  leaves = [];
  requests = [];
});
afterAll(async () => {
  await browser?.close();
  await shell?.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test('requests reach the main process with their sender, and answers and failures return', async () => {
  expect(await tab.evaluate(() => tevu.request('echo', 1, { deep: [null, 'ü'] }))).toEqual([1, { deep: [null, 'ü'] }]);
  expect(await tab.evaluate(() => tevu.request('fail').catch(String))).toBe('Error: Not today.');
  const [request] = requests;
  expect(request!.page).toBe(window);
  expect(request!.document.origin).toBe(APP);
  await window.load(`${APP}/again`);
  expect(request!.document.gone).toBe(true);
});

test('bytes and texts of any length arrive intact both ways, in their places', async () => {
  const sizes = [0, 3, 300_000, 5_000_000];
  const intact = await tab.evaluate(async (lengths) => {
    const sent = lengths.map((length) => ({ bytes: new Uint8Array(length).map((_, index) => index * 7) }));
    const [received, text] = (await tevu.request('echo', sent, 'x'.repeat(2_000_000))) as [typeof sent, string];
    const areSame = (bytes: Uint8Array, length: number) =>
      bytes.length === length && bytes.every((byte, at) => byte === ((at * 7) & 255));
    return [...received.map(({ bytes }, index) => areSame(bytes, lengths[index]!)), text.length];
  }, sizes);
  expect(intact).toEqual([true, true, true, true, 2_000_000]);
  const [sent] = requests[0]!.values as [{ bytes: Uint8Array }[]];
  expect(sent.map(({ bytes }) => bytes.length)).toEqual(sizes);
});

test('events arrive in order, however long each is, and none outlives its document', async () => {
  const numbers = () => tab.evaluate(() => heard.map(([number]) => number));
  for (let number = 0; number < 300; number++) {
    const isLong = number % 50 === 7;
    expect(window.emit('event', number, isLong ? new Uint8Array(400_000) : null, isLong ? 'x'.repeat(300_000) : '')).toBe(true);
  }
  await expect.poll(numbers).toHaveLength(300);
  expect(await numbers()).toEqual(Array.from({ length: 300 }, (_, number) => number));

  window.emit('event', 'late', new Uint8Array(400_000));
  await window.load(`${APP}/next`);
  await expect.poll(numbers).toEqual([]);
  const empty = await shell.windows.open({ bounds: { width: 400, height: 300 } });
  expect(empty.emit('event')).toBe(false);
  await empty.close();
});

test('no frame inside a page can send requests, not even with the name of the way there', async () => {
  for (const address of ['about:blank', '/frame', `${FRAMES}/`]) await addFrame(address);
  await expect.poll(() => tab.frames().filter((frame) => frame.url().startsWith('https')).length).toBe(3);
  const forge = (name: string) => {
    const send = (globalThis as unknown as Record<string, ((text: string) => void) | undefined>)[name];
    send?.(JSON.stringify({ kind: 'hello' }));
    send?.(JSON.stringify({ kind: 'request', id: 1, channel: 'forged', values: [] }));
    return [typeof tevu, typeof send];
  };
  for (const frame of tab.frames().slice(1)) expect(await frame.evaluate(forge, binding)).toEqual(['undefined', 'undefined']);

  // the browser gives it to all frames of the page again
  await devTools.send('Runtime.enable');
  await devTools.send('Runtime.addBinding', { name: binding });
  const [top, ...inside] = tab.frames();
  const given = await Promise.all(inside.map((frame) => frame.evaluate(forge, binding)));
  expect(given.filter(([, send]) => send === 'function')).toHaveLength(3);
  expect(await tab.evaluate(() => tevu.request('honest'))).toEqual([]);
  expect(requests.map(({ channel }) => channel)).toEqual(['honest']);
  await top!.evaluate(forge, binding);
  await expect.poll(() => requests.map(({ channel }) => channel)).toEqual(['honest', 'forged']);
});

test('a page that is served to a sandbox cannot call other browsers, nor can what it holds', async () => {
  const tell = "<script>top.postMessage(typeof RTCPeerConnection, '*')</script>";
  const nested = `${tell}<iframe srcdoc="${tell}"></iframe><iframe sandbox="allow-scripts" srcdoc="${tell}"></iframe>`;
  shell.schemes.handle(STRANGERS, () => ({ headers: { 'content-type': 'text/html' }, body: nested }));
  const answers = (sandbox: string) =>
    tab.evaluate(`new Promise((resolve) => {
      const said = [];
      addEventListener('message', ({ data }) => said.push(data) === 3 && resolve(said));
      const frame = Object.assign(document.createElement('iframe'), { src: '${STRANGERS}/' });
      frame.sandbox = '${sandbox}';
      document.body.append(frame);
    })`);
  expect(await answers('allow-scripts')).toEqual(['undefined', 'undefined', 'undefined']);
  expect(await answers('allow-scripts allow-same-origin')).toContain('function');
});

test('a page stays in the application, and where it wanted to go is told', async () => {
  await tab.evaluate("void open('https://example.com/opened')");
  await tab.evaluate("void location.assign('https://example.com/scripted')");
  await expect.poll(() => leaves).toHaveLength(2);
  for (const id of ['out', 'mail', 'beside']) await tab.click(`#${id}`);
  await tab.click('#inside', { modifiers: ['ControlOrMeta'] });
  // a frame has its own way to open windows
  await addFrame(`${FRAMES}/`);
  await tab.frameLocator('iframe').locator('#beside').click();
  await expect.poll(() => leaves).toHaveLength(7);
  expect(leaves).toEqual([
    { address: 'https://example.com/opened', userGesture: false },
    { address: 'https://example.com/scripted', userGesture: false },
    { address: 'https://example.com/out', userGesture: true },
    { address: 'mailto:person@example.com', userGesture: true },
    { address: `${APP}/beside`, userGesture: true },
    { address: `${APP}/inside`, userGesture: true },
    { address: `${FRAMES}/beside`, userGesture: true },
  ]);
  expect(await tab.goBack()).toBeNull();
  expect(tab.url()).toBe(`${APP}/?${visits}`);
  await tab.click('#inside');
  await tab.waitForURL(`${APP}/inside`);
  await expect(window.load('https://example.com/')).rejects.toThrow('did not load');
  await expect.poll(() => browser.contexts()[0]!.pages().length).toBe(1);
});

test('own addresses answer whole, streamed and by range; others fail until somebody answers for them', async () => {
  writeFileSync(join(folder, 'long'), Buffer.alloc(3_000_000, 'abc'));
  const ask = (address: string, range = '') =>
    tab.evaluate(
      async ([url, wanted]) => {
        const answer = await fetch(url!, wanted ? { headers: { range: wanted } } : {}).catch(() => null);
        const text = await answer?.text();
        return answer && [answer.status, text!.length, text!.slice(0, 3)];
      },
      [address, range],
    );
  expect(await ask(`${FILES}/long`)).toEqual([200, 3_000_000, 'abc']);
  expect(await ask(`${FILES}/long`, 'bytes=1-4')).toEqual([206, 4, 'bca']);
  expect(await ask(`${FILES}/long`, 'bytes=-2')).toEqual([206, 2, 'bc']);
  expect(await ask(`${FILES}/long`, 'bytes=1-')).toEqual([206, 1_048_576, 'bca']);
  expect(await ask(`${FILES}/long`, 'bytes=3000000-')).toEqual([416, 0, '']);
  expect(await ask('/broken')).toBe(null);
  expect(await ask(`${shell.schemes.transferOrigin}/guess`)).toBe(null);

  const showPicture = () =>
    tab.evaluate(`(() => {
      const image = new Image();
      image.src = 'https://example.com/' + Math.random() + '.svg';
      return image.decode().then(() => 'shown', () => 'failed');
    })()`);
  expect(await showPicture()).toBe('failed');
  shell.schemes.handleOther(() => ({
    headers: { 'content-type': 'image/svg+xml' },
    body: '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
  }));
  expect(await showPicture()).toBe('shown');
});

test('a window keeps its place and size, whatever happens to it in between', async () => {
  const other = await shell.windows.open({ bounds: { x: 5000, y: 40, width: 500, height: 400 }, shown: false });
  await other.load(`${APP}/other`);
  expect([other.state, other.normalBounds]).toEqual(['minimised', { x: 550, y: 300, width: 500, height: 400 }]);
  await other.present();
  const bounds = { x: 20, y: 30, width: 640, height: 480 };
  await other.setBounds(bounds);
  for (const state of ['maximised', 'fullScreen', 'minimised', 'normal'] as const) {
    await other.setState(state);
    expect([other.state, other.normalBounds]).toEqual([state, bounds]);
  }
  await other.present();
  await expect.poll(() => other.isFocused).toBe(true);

  await other.setZoom(1.5);
  await other.load(`${APP}/zoomed`);
  const pixelRatio = (each: PageWindow) => each.run((page) => page.devicePixelRatio, null);
  await expect.poll(() => pixelRatio(other)).toBe(1.5);
  expect(await pixelRatio(window)).toBe(1);
  await other.close();
});

test('chosen files tell where they lie, and the clipboard is shared with pages', async () => {
  const paths = [join(folder, 'one.txt'), join(folder, 'zwei ü.txt')];
  for (const path of paths) writeFileSync(path, 'text');
  await devTools.send('Page.enable');
  await devTools.send('Page.setInterceptFileChooserDialog', { enabled: true });
  const asked = new Promise<{ backendNodeId?: number }>((resolve) => devTools.once('Page.fileChooserOpened', resolve));
  const chosen = shell.dialogs.openFiles(window, { several: true });
  await devTools.send('DOM.setFileInputFiles', { files: paths, backendNodeId: (await asked).backendNodeId! });
  expect(await chosen).toEqual(paths);
  const { result } = await devTools.send('Runtime.evaluate', { expression: 'choose' });
  await devTools.send('DOM.setFileInputFiles', { files: paths, objectId: result.objectId! });
  expect(await tab.evaluate('Promise.all([...choose.files].map(tevu.pathForFile))')).toEqual(paths);
  expect(await tab.evaluate(() => tevu.pathForFile(new File(['x'], 'made.txt')))).toBe('');

  await shell.clipboard.writeText('grüße');
  expect(await shell.clipboard.readText()).toBe('grüße');
  const picture = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  await shell.clipboard.writePng(Buffer.from(picture, 'base64'));
  await tab.bringToFront();
  expect(await tab.evaluate('navigator.clipboard.read().then(([item]) => item.types)')).toEqual(['image/png']);
});

test('what needs a display is refused by its name without one', async () => {
  await expect(shell.notifications.show({ title: 'Done', body: '' })).rejects.toThrow('notifications');
  await expect(shell.keepAwake.hold()).rejects.toThrow('keep-awake');
  await expect(shell.dialogs.chooseFolder('Folder')).rejects.toThrow('folder dialogs');
  expect(shell.unsupported).toContain('tray icons');
});

test('a page without a window has its own bridge script and runs', async () => {
  const hidden = await shell.windows.openHidden({ script: "tevuTransport.request('hidden', 1)" });
  await hidden.load(`${APP}/hidden`);
  await expect.poll(() => requests.map(({ page, channel }) => [page, channel])).toEqual([[hidden, 'hidden']]);
  expect(shell.windows.all).toEqual([window]);
  await hidden.close();
});

test('a person closes a window only when it may close; a reload and the application itself ask nobody', async () => {
  const other = await shell.windows.open({ bounds: { width: 400, height: 300 } });
  await other.load(`${APP}/other`);
  const find = () =>
    browser
      .contexts()[0]!
      .pages()
      .find((each) => each.url() === `${APP}/other`);
  await expect.poll(find).toBeDefined();
  const otherTab = find()!;
  let asked = 0;
  other.guardClosing(() => {
    asked++;
    return false;
  });
  otherTab.on('dialog', () => {}); // or the test's own tool answers first
  await otherTab.reload();
  expect(asked).toBe(0);
  await expect.poll(() => otherTab.evaluate('navigator.userActivation.hasBeenActive')).toBe(true);
  await otherTab.close({ runBeforeUnload: true });
  await expect.poll(() => asked).toBe(1);
  expect(other.isClosed).toBe(false);
  await other.close();
  expect([other.isClosed, asked]).toEqual([true, 1]);
  expect(shell.windows.all).toEqual([window]);
});

test('a page that crashed or hangs is told, and comes back with its bridge', async () => {
  const crashed = new Promise(window.onCrashed);
  devTools.send('Page.crash' as never).catch(() => {});
  expect(await crashed).toMatchObject({ reason: 'crashed' });
  expect(window.emit('event')).toBe(false);
  const back = new Promise(window.onLoaded);
  await window.reload();
  await back;
  expect(window.emit('event')).toBe(true);

  const hung = new Promise(window.onHung);
  window
    .run(() => {
      for (;;);
    }, null)
    .catch(() => {});
  await hung;
  await window.load(`${APP}/`);
  expect(await window.run((page) => page.location.href, null)).toBe(`${APP}/`);
});
