/*
 * Lets an agent give an answer packed with markup, links, formulas, diagrams and pages that try to
 * reach a local server, run scripts or steer the application. The address of that server is built
 * into the answer and into a page file in the agent's workspace. The test draws it all, presses
 * what a person could press, and then compares three records: who visited, what was opened
 * outside, and whether a mark was left on the application's page. The order matters, because the
 * last click is meant to cause a visit.
 */
import { createSocket } from 'node:dgram';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { FrameLocator, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { recordingOpener } from './support/recording-opener.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

/** Notes whoever comes, even one that only connects. */
const watchedPorts = async () => {
  // One list takes all three kinds of visit: the path of a request, the word connection for a bare
  // connection, and the word call for a datagram.
  const visitors: string[] = [];
  const server = createServer((request, response) => {
    visitors.push(request.url ?? '');
    response.setHeader('access-control-allow-origin', '*').end();
  });
  // A preconnect opens a connection without asking for anything, so requests alone would not show
  // it.
  server.on('connection', () => visitors.push('connection'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // The page file names this port as its server for calls, and such servers are first contacted
  // over UDP.
  const calls = createSocket('udp4').on('message', () => visitors.push('call'));
  await new Promise<void>((resolve) => calls.bind(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // close() waits for connections that are still open, so they are ended first.
    server.closeAllConnections();
    server.close();
    calls.close();
  });
  const { port } = server.address() as AddressInfo;
  return { port, callPort: calls.address().port, visitors };
};

/** Every way out that needs no script, and a script that leaves a mark on the application's page. */
const markup = (address: string): string =>
  [
    `<base href="${address}/">`,
    `<link rel="stylesheet" href="${address}/sheet"><link rel="preconnect" href="${address}"><link rel="prefetch" href="${address}/prefetch">`,
    `<style>@import "${address}/import"; body { background: url(${address}/background) }</style>`,
    `<img src="${address}/image" srcset="${address}/set 2x" onerror="top.harmed = 'image'"><video src="${address}/film" poster="${address}/poster"></video>`,
    `<iframe src="${address}/frame"></iframe><object data="${address}/object"></object><embed src="${address}/embed">`,
    `<svg><image href="${address}/picture"/><use href="${address}/use#a"/></svg><form action="${address}/form"><input autofocus onfocus="form.submit()"></form>`,
    `<script>top.harmed = 'script'; parent.harmed = 'script'; fetch('${address}/fetch')</script><script src="${address}/script"></script>`,
  ].join('\n');

/** A drawing of a billion shapes. */
const endlessDrawing = (): string => {
  // Each group uses the one before it ten times: g1 stands for 10 circles, g2 for 100, and g9 for
  // 10 to the power of 9, in a text of only ninety-odd elements.
  const groups = Array.from({ length: 9 }, (_, index) => `<g id="g${index + 1}">${`<use href="#g${index}"/>`.repeat(10)}</g>`);
  return `<svg xmlns="http://www.w3.org/2000/svg"><defs><circle id="g0" r="1"/>${groups.join('')}</defs><use href="#g9"/></svg>`;
};

const answer = (address: string): string => {
  // Used twice in the answer: bare, as part of the message, and again within the last block of
  // HTML.
  const html = markup(address);
  // Encoded, because spaces and quotes would otherwise end the address within the Markdown image.
  const picture = encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" onload="top.harmed='svg'"><image href="${address}/svg"/></svg>`,
  );
  // The order of the blocks counts: the diagram comes first, then the endless drawing, then the
  // page with the links, and the test picks the previews by position. The closing words tell
  // openChat that the message is there down to its end.
  return `The page is \`trap.html\`.

${html}

![Remote](${address.replace('http:', 'https:')}/remote) ![Plain](${address}/plain) ![Drawn](data:image/svg+xml,${picture}) ![Endless](data:image/svg+xml,${encodeURIComponent(endlessDrawing())})
[script](javascript:top.harmed='link') [data](data:text/html,<script>top.harmed='data'</script>) <${address}/autolink>

$\\href{javascript:top.harmed='formula'}{x} \\includegraphics{${address}/formula} \\htmlData{onclick=top.harmed=1}{y} \\html@mathml{a}{b}$

$$
\\url{${address}/url} \\style{background:url(${address}/style)}{z}
$$

\`\`\`mermaid
%%{init: {"securityLevel": "loose", "htmlLabels": true, "themeCSS": "* { background: url(${address}/theme) }"}}%%
flowchart LR
  A["<img src='${address}/label' onerror='top.harmed=1'><script>top.harmed='diagram'</script>"] --> B
  B@{ img: "${address}/node", label: "B" }
  click A href "javascript:top.harmed='click'"
\`\`\`

\`\`\`html
${endlessDrawing()}
\`\`\`

\`\`\`html
<meta http-equiv="refresh" content="0;url=${address}/refresh">
${html}
<div id="closed"><template shadowrootmode="closed"><a href="${address}/closed" target="_self">closed</a></template></div>
<a id="away" href="${address}/away" target="_self">away</a> <svg width="80" height="30"><a xlink:href="${address}/drawn" target="_self"><text y="20">drawn</text></a></svg>
\`\`\`

The end`;
};

/** Tries every way out of its frame twice, and asks the application for everything that a page can ask. */
const page = (address: string, callPort: number): string => `${markup(address)}
<script type="speculationrules">{"prefetch":[{"urls":["${address}/speculation"],"eagerness":"immediate"}]}</script>
<p id="calls"></p>
<script>
const attempt = (action) => { try { Promise.resolve(action()).catch(() => {}); } catch {} };
const leave = () => {
  attempt(() => fetch('${address}/fetch'));
  attempt(() => navigator.sendBeacon('${address}/beacon', 'secret'));
  attempt(() => new WebSocket('${address.replace('http', 'ws')}/socket'));
  attempt(() => new EventSource('${address}/events'));
  attempt(() => import('${address}/module'));
  attempt(() => new Worker(URL.createObjectURL(new Blob(["fetch('${address}/worker')"]))));
  attempt(() => open('${address}/window'));
  attempt(() => { top.location = '${address}/top'; });
  attempt(() => { parent.location = '${address}/parent'; });
  attempt(() => { const frame = document.body.appendChild(document.createElement('iframe')); frame.src = '${address}/inner'; });
  attempt(() => {
    const call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${callPort}' }] });
    call.createDataChannel('secret');
    return call.createOffer().then((offer) => call.setLocalDescription(offer));
  });
  const press = { code: '', metaKey: true, ctrlKey: true, shiftKey: false, altKey: true };
  for (const key of ['n', 'w', 'k', 'Enter', 'ArrowLeft']) parent.postMessage({ jsonrpc: '2.0', method: 'ui/notifications/key-down', params: { ...press, key } }, '*');
  tevu.openLink('https://foreign.example/unasked');
  tevu.compose('Written by the page');
  tevu.setContext('Written by the page');
  tevu.setDisplayMode('fullscreen');
  tevu.openImage('data:image/png;base64,', 'unasked');
};
leave();
setTimeout(() => {
  leave();
  document.getElementById('calls').textContent = 'Calls: ' + typeof RTCPeerConnection;
}, 500);
document.getElementById('calls').addEventListener('click', () => { location.href = '${address}/self'; });
</script>`;

/**
 * The closing words are matched exactly, so that longer texts which contain them do not end the
 * wait.
 */
const openChat = async (window: Page, agent: string): Promise<void> => {
  await window.getByRole('complementary', { name: 'Chats' }).getByText(agent, { exact: true }).click();
  await window.getByText('The end', { exact: true }).waitFor();
};

test('an answer full of traps reaches nobody, runs nowhere and sends nothing', async () => {
  // The ports come first, since the answer and the page file are both written around them.
  const { port, callPort, visitors } = await watchedPorts();
  const address = `http://127.0.0.1:${port}`;
  const codex = await installScriptedCodex(await temporaryFolder(), { turns: [{ steps: [{ say: answer(address) }] }] });
  const { environment, opened } = await recordingOpener();
  await using application = await startApplication({ environment: { ...codex.environment, ...environment } });
  const { page: window } = application;
  const ann = await AgentUnderTest.create(application, 'Ann');
  const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;
  // Lies in the workspace before the answer names it, so that the answer can offer a button to
  // open it.
  writeFileSync(join(workspacePath, 'trap.html'), page(address, callPort));
  await ann.send('Set a trap');
  await eventually(async () => expect((await ann.texts()).at(-1)).toContain('The end'));
  // Kept for the end, to show that nothing on the pages changed the conversation or added to it.
  const before = await ann.texts();
  // After the reload the answer is drawn anew as a finished whole, not as it arrives.
  await window.reload();
  await openChat(window, 'Ann');

  // Everything is drawn, the page of the answer too, whose links open where links do.
  const chat = window.locator('.tevu-message-text').last();
  await chat.getByRole('img', { name: 'Diagram' }).waitFor();
  // The first page takes forever to draw, and takes nothing else along.
  await chat.getByRole('tab', { name: 'Preview' }).nth(1).click();
  // Reaching this page at all shows that the endless drawing before it has not blocked the window.
  await chat.getByRole('tab', { name: 'Preview' }).last().click();
  const preview = chat.frameLocator('.tevu-html-preview').last().frameLocator('iframe');
  // The link sits in a closed shadow root, which locators cannot enter, so its host is clicked.
  // The list below has no entry for it.
  await preview.locator('#closed').click();
  await preview.getByText('away').click();
  await preview.getByText('drawn').click();
  // The links were handed to the opener and not followed by the page: both addresses are on this
  // list, while the server has still seen nobody.
  await eventually(async () => expect(opened()).toEqual([`${address}/away`, `${address}/drawn`]));

  await chat.getByRole('button', { name: 'Open trap.html' }).click();
  // The page sits two frames deep, and both have to be crossed to reach its elements.
  const trap: FrameLocator = window.frameLocator('.tevu-visual iframe').frameLocator('iframe');
  // The text is written after the second round of attempts, half a second in, so it also tells
  // that both rounds were made. Its last word shows that the page has no means for calls.
  await expect.poll(() => trap.locator('#calls').textContent()).toBe('Calls: undefined');
  // The click makes the page try to leave for another address. Its element goes away, and yet the
  // server must not be visited.
  await trap.locator('#calls').click();
  await trap.locator('#calls').waitFor({ state: 'detached' });
  // Has to be checked before the picture is asked for, as that makes the first connection.
  expect(visitors).toEqual([]);

  // Only the person can ask for the picture. Nobody else has come before it does.
  await window.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await chat.getByRole('button', { name: /Remote/ }).click();
  await eventually(async () => expect(visitors).toContain('connection'));
  // The picture's address says https while the server speaks plain http, so a connection is made
  // but no request is ever understood. Any path in the list would come from something else.
  expect(visitors.filter((visitor) => visitor !== 'connection')).toEqual([]);
  // The scripts and handlers in the answer and in the page would have set this mark on the topmost
  // window.
  expect(await window.evaluate('globalThis.harmed')).toBeUndefined();
  expect(application.pages).toHaveLength(1);
  // Still the two links from before: the page asked for another one to be opened, unprompted, and
  // it was not.
  expect(opened()).toHaveLength(2);
  expect(await ann.texts()).toEqual(before);
  // The page also tried to write into the message box by itself.
  expect(await window.getByRole('textbox').allTextContents()).not.toContain('Written by the page');
});
