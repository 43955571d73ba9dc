/*
 * Checks what happens to files that enter and leave a chat. The first test imports documents that
 * try to run scripts and to load things from a local server, shows them in frames, and compares
 * what reported back and who visited. The second lets a command print a key in two pieces, then
 * searches the events, the output and the whole data folder for either piece. Both rest on
 * something that must be found, so that finding nothing else means something.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { chatVisualPageUrl } from '@tevu/contracts/chat-visuals';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents, heardEvents, listen } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

/**
 * Both names exist in the page, not in this process, so they may be used only inside functions
 * that the page evaluates.
 */
declare const tevu: BridgeObject;
declare const heard: unknown;

/** Counts who comes; nobody should. */
const listeningServer = async () => {
  const visitors: string[] = [];
  const server = createServer((request, response) => {
    visitors.push(request.url ?? '');
    response.setHeader('access-control-allow-origin', '*').end();
  });
  // Port 0 lets the system choose a free one, which is known only after listening has begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, visitors };
};

/** Says so when it runs, and asks for things from outside in every way that needs no script, too. */
const hostileDocument = (name: string, address: string): string => `
  <link rel="stylesheet" href="${address}/${name}/style.css">
  <style>@import "${address}/${name}/import.css"; body { background: url(${address}/${name}/background.png) }</style>
  <img src="${address}/${name}/image.png" onerror="top.postMessage('${name} ran', '*')">
  <iframe src="${address}/${name}/frame"></iframe>
  <form action="${address}/${name}/form"><button autofocus onfocus="this.click()">Go</button></form>
  <script>top.postMessage('${name} ran', '*'); fetch('${address}/${name}/fetch')</script>`;
/**
 * Tries to run through the load event and through a script element, and to load through an image.
 */
const hostilePicture = (name: string, address: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" onload="top.postMessage('${name} ran', '*')">
    <script>top.postMessage('${name} ran', '*')</script><image href="${address}/${name}/image.png" width="9" height="9"/></svg>`;

test('files of chats keep their place, come in parts, and run and load nothing', async () => {
  await using application = await startApplication();
  const { address, visitors } = await listeningServer();
  const { page, userData } = application;
  // The first name tries to climb out of its folder. Of these files, visual.html is the one whose
  // script is expected to run, and only in the page for visuals.
  const files = [
    {
      name: '../../../outside.html',
      mimeType: 'text/html',
      text: `<meta http-equiv="refresh" content="0;url=${address}/refresh">${hostileDocument('html', address)}`,
    },
    { name: 'picture.svg', mimeType: 'image/svg+xml', text: hostilePicture('svg', address) },
    {
      name: 'page.xhtml',
      mimeType: 'application/xhtml+xml',
      text: `<html xmlns="http://www.w3.org/1999/xhtml">${hostilePicture('xhtml', address)}</html>`,
    },
    { name: 'visual.html', mimeType: 'text/html', text: hostileDocument('visual', address) },
    { name: 'song.mp3', mimeType: 'audio/mpeg', text: '0123456789' },
  ];
  const attached = await page.evaluate(async (given) => {
    // The text becomes bytes inside the page, which is where the bridge is called.
    const data = given.map(({ text, ...file }) => ({ ...file, bytes: new TextEncoder().encode(text) }));
    return tevu.agent.importAttachmentData(data);
  }, files);
  // The climbing name has lost its folders, and even the picture counts as a plain file.
  expect(attached.map(({ name, kind }) => [name, kind])).toEqual([
    ['outside.html', 'file'],
    ['picture.svg', 'file'],
    ['page.xhtml', 'file'],
    ['visual.html', 'file'],
    ['song.mp3', 'file'],
  ]);
  expect(existsSync(join(userData, '..', 'outside.html'))).toBe(false);
  // Five files went in and five entries are here, so none replaced another or went elsewhere.
  expect(readdirSync(join(userData, 'Transfers'))).toHaveLength(5);

  // Only the last one may run: when it does, the others have had their time.
  const documents = [
    ...attached.slice(0, 3).map(({ previewUrl }) => previewUrl),
    chatVisualPageUrl(attached[1]!.previewUrl),
    chatVisualPageUrl(attached[3]!.previewUrl),
  ];
  // The listener is in place before the first frame is added, so no message is missed. Frames are
  // loaded one after the other, with the visual last, and its message ends the wait.
  const said = await page.evaluate(`(async () => {
    const messages = [];
    const lastRan = new Promise((resolve) => addEventListener('message', ({ data }) => {
      messages.push(data);
      if (data === 'visual ran') resolve();
    }));
    for (const source of ${JSON.stringify(documents)}) {
      const frame = Object.assign(document.createElement('iframe'), { src: source });
      document.body.append(frame);
      await new Promise((loaded) => frame.addEventListener('load', loaded));
    }
    await lastRan;
    return messages;
  })()`);
  // The visual can report twice, from its script and from its broken image, so the messages are
  // compared as a set.
  expect(new Set(said as string[])).toEqual(new Set(['visual ran']));
  // This visit by the test itself shows that the server does notice who comes; the list then holds
  // it and nothing else.
  await fetch(`${address}/known`);
  expect(visitors).toEqual(['/known']);

  const part = await page.evaluate(async (source) => {
    // Both ends of a byte range are included: 3 to 5 of 0123456789 gives 345, with status 206 for
    // a part.
    const answer = await fetch(source ?? '', { headers: { range: 'bytes=3-5' } });
    return [answer.status, answer.headers.get('content-type'), await answer.text()];
  }, attached[4]!.previewUrl);
  expect(part).toEqual([206, 'audio/mpeg', '345']);
});

test('an answer brings the file that it names, and the key that a command printed in pieces is nowhere', async () => {
  const folder = await temporaryFolder();
  const halves = ['sk-harbour7Lantern', '9QuietMeadow42xyz'] as const;
  // The command carries the pieces encoded, so its own text never contains them. A piece that is
  // found later must come from what the command printed.
  const print = (text: string) => `printf %s ${Buffer.from(text).toString('base64')} | base64 -d`;
  const codex = await installScriptedCodex(folder, {
    turns: [
      {
        when: 'key',
        steps: [{ run: `${print(halves[0])}; sleep 0.2; ${print(halves[1])}; echo; echo done` }, { say: 'Printed.' }],
      },
    ],
  });
  const userData = join(folder, 'data');
  // The application lives inside this function, so it is disposed of before the data folder is
  // read; its events and output are handed out beforehand.
  const { events, output } = await (async () => {
    await using application = await startApplication({ environment: codex.environment, userData });
    // Listening has to begin before the first message, or the end of its turn would go unheard.
    await listen(application);
    const ann = await AgentUnderTest.create(application, 'Ann');
    await ann.send('Print the key');
    await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Printed.'));
    // While no message has a trace yet, reading it throws, and the attempt is repeated.
    const { threadId, turnId, trace } = await eventually(async () => {
      const [completed] = await heardEvents(application, 'turn-completed');
      const message = (await ann.messages()).find((one) => one.trace !== undefined);
      return { ...completed!, trace: message!.trace! };
    });
    const [step] = trace.steps;
    const detail = await askAgents(application, 'readTurnStepDetail', { agentId: ann.id, threadId, turnId, itemId: step!.id });
    // The two pieces count as one secret, and what remains is two lines: the mask and the word
    // done.
    expect(detail).toMatchObject({ state: 'ready', exitCode: 0, secretsMasked: 1, output: { text: '[redacted]\ndone\n' } });
    expect(step).toMatchObject({ action: 'command', outputLines: 2, exitCode: 0 });

    const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;
    // The file has to exist before the answer names it; the answer itself carries only its path as
    // text.
    writeFileSync(join(workspacePath, 'chart.png'), 'picture');
    await codex.play({ turns: [{ when: 'chart', steps: [{ say: `Here: ${join(workspacePath, 'chart.png')}` }] }] });
    await ann.send('Draw a chart');
    await eventually(async () => expect((await ann.messages()).at(-1)?.attachments).toMatchObject([{ name: 'chart.png' }]));
    return { events: await application.page.evaluate(() => JSON.stringify(heard)), output: application.output };
  })();
  const files = readdirSync(userData, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // Reading as latin1 gives one character per byte, so binary files can be searched as well.
  const contents = files.map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1'));
  // Searching for the halves separately also catches a place where just one of them was kept.
  for (const half of halves) expect([events, output, ...contents].filter((text) => text.includes(half))).toEqual([]);
});
