/*
 * Covers spaces, of which one at a time is shown with its sections and chats, and panes, which
 * show several chats side by side. The first test reads the arrangement from the labels of the
 * page, while an observer in the page collects names that show up in the wrong space. The second
 * compares the places of the panes, in pixels, across a change of window size and a restart. Both
 * wait until the page matches, since changes may reach it after the action that caused them.
 */
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

/** What a page offers to the functions below, which run in it. */
declare const tevu: BridgeObject;
/**
 * Exists only once noteStrangers has run in that page; reading it earlier throws.
 */
declare const strangers: readonly string[];

const sidebar = (page: Page) => page.getByRole('complementary', { name: 'Chats' });
const chat = (page: Page, name: string) =>
  sidebar(page).getByRole('listitem').filter({ hasText: name }).getByRole('button').first();

/** Every section with its chats, and what the dots of the spaces say. */
const arrangementOfChats = async (page: Page) => ({
  sections: await sidebar(page)
    .getByRole('group')
    .evaluateAll((groups) =>
      groups.map((group) => [
        group.ariaLabel,
        ...Array.from(group.querySelectorAll('li [data-item]'), ({ ariaLabel }) => ariaLabel),
      ]),
    ),
  spaces: await page.locator('[data-space-id]').evaluateAll((dots) => dots.map(({ ariaLabel }) => ariaLabel)),
  shown: await page.locator('[data-space-id][aria-current]').evaluateAll((dots) => dots.map(({ ariaLabel }) => ariaLabel)),
});

/** From now on the page notes every name that it shows while another space is the shown one. */
const noteStrangers = (page: Page, namesBySpace: Readonly<Record<string, readonly string[]>>): Promise<void> =>
  page.evaluate(`
    globalThis.strangers = [];
    new MutationObserver(() => {
      const words = document.body.innerText;
      const shown = document.querySelector('[data-space-id][aria-current]')?.ariaLabel;
      for (const [space, names] of Object.entries(${JSON.stringify(namesBySpace)})) {
        if (space !== shown) strangers.push(...names.filter((name) => words.includes(name)));
      }
    }).observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
  `);

it('shows of every space its own sections, chats and news, however quickly a person goes from one to the other', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), { turns: [{ steps: [{ ask: 'Which one is right?' }] }] });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;

  const otto = await AgentUnderTest.create(application, 'Otto');
  await AgentUnderTest.create(application, 'Juno');
  await askAgents(application, 'mutateSidebarLayout', { type: 'create', name: 'Product', agentId: otto.id });
  await chat(page, 'Juno').click();
  await page.keyboard.type('Pay the invoices.');
  await page.keyboard.press('Enter');
  await sidebar(page).getByRole('group', { name: 'Needs you' }).waitFor();
  await chat(page, 'Otto').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Open in a window' }).click();
  // Pages are listed oldest first, so the second is the new window; until it opens the answer is
  // undefined and waitFor asks again.
  const ottosWindow = await application.waitFor(() => application.pages[1]);

  await page.getByRole('button', { name: 'New space' }).click();
  await page.keyboard.type('Clients');
  await page.keyboard.press('Enter');
  await page.getByText('What should the first agent in Clients do?').waitFor();
  // Made while Clients is shown, Pip belongs to that space; both expected arrangements below rely
  // on it.
  const pip = await AgentUnderTest.create(application, 'Pip');
  await askAgents(application, 'mutateSidebarLayout', { type: 'create', name: 'Office', agentId: pip.id });
  await chat(page, 'Pip').click();

  const general = {
    sections: [
      ['Needs you', 'Juno. Has a question: Which one is right?'],
      ['Product', 'Otto'],
    ],
    spaces: ['General', 'Clients'],
    shown: ['General'],
  };
  // The dot of General tells of the waiting question only from outside; while General is shown,
  // its label is the bare name.
  const clients = { sections: [['Office', 'Pip']], spaces: ['General, Needs you', 'Clients'], shown: ['Clients'] };
  await eventually(async () => expect(await arrangementOfChats(page)).toEqual(clients));
  // The two lists must share no name, or it would count as a stranger in its own space.
  await noteStrangers(page, { General: ['Otto', 'Juno', 'Product'], Clients: ['Pip', 'Office'] });
  // Five presses are an odd number of switches: from Clients, PageUp gives General, PageDown gives
  // Clients, and so on, ending in General; the second row starts there and ends in Clients.
  for (const [keys, arrangement] of [
    [['PageUp', 'PageDown', 'PageUp', 'PageDown', 'PageUp'], general],
    [['PageDown', 'PageUp', 'PageDown', 'PageUp', 'PageDown'], clients],
  ] as const) {
    // Nothing waits between the keys, so a switch can begin before the previous one has settled.
    for (const key of keys) await page.keyboard.press(`Control+${key}`);
    await eventually(async () => expect(await arrangementOfChats(page)).toEqual(arrangement));
    // whatever was still on its way has arrived before this answer
    await askAgents(application, 'getSidebarLayout');
    expect(await arrangementOfChats(page)).toEqual(arrangement);
  }
  expect(await page.evaluate(() => strangers)).toEqual([]);

  // The other window stays with its agent, and what is done there reaches this one.
  await ottosWindow.getByRole('textbox', { name: 'Message to Otto' }).waitFor();
  await ottosWindow.evaluate(async () => {
    const { spaces } = await tevu.projectSpaces.snapshot('local').then((answer) => (answer.ok ? answer.value : { spaces: [] }));
    // Clients was made second, hence index 1. Should the snapshot fail, the list is empty and this
    // line throws, which fails the test.
    const { id: spaceId, revision: expectedRevision } = spaces[1]!;
    await tevu.projectSpaces.archive({ spaceId, expectedRevision, stopTasks: false }, 'local');
  });
  await eventually(async () => expect(await arrangementOfChats(page)).toEqual({ ...general, spaces: ['General'] }));
});

it('keeps the arrangement of the chats in a small window and after a restart', async () => {
  const userData = await temporaryFolder();
  const names = ['Otto', 'Pip', 'Juno', 'Wren'];
  const pane = (page: Page, name: string) => page.locator(`[data-pane-id][aria-label="${name}"]`);
  // Positions can be compared only at the same window size, so each start sets it. The caller ends
  // the application with its own await using.
  const open = async () => {
    const application = await startApplication({ userData });
    await application.page.setViewportSize({ width: 1440, height: 900 });
    return application;
  };
  const places = async (page: Page) =>
    Object.fromEntries(await Promise.all(names.map(async (name) => [name, await pane(page, name).boundingBox()])));
  const tabs = (page: Page) => page.getByRole('navigation', { name: 'More chats' }).getByRole('button');

  let arrangement: unknown;
  {
    await using application = await open();
    const { page } = application;
    for (const name of names) await AgentUnderTest.create(application, name);
    await chat(page, 'Otto').click();
    // Gives two columns: Otto above Juno, Pip above Wren. Each pane is measured anew, since
    // earlier drops have taken room from it.
    for (const [name, onto, edge] of [
      ['Pip', 'Otto', 'right'],
      ['Juno', 'Otto', 'bottom'],
      ['Wren', 'Pip', 'bottom'],
    ] as const) {
      const { width, height } = (await pane(page, onto).boundingBox())!;
      // The drop is 9 pixels inside the chosen edge, halfway along it: in a pane of 700 by 800,
      // right means (691, 400) and bottom means (350, 791).
      const targetPosition = edge === 'right' ? { x: width - 9, y: height / 2 } : { x: width / 2, y: height - 9 };
      await chat(page, name).dragTo(pane(page, onto), { targetPosition });
      await pane(page, name).waitFor();
    }
    // Dragged by 100 pixels, from x + 4 to x + 104, so the places compared later include a width
    // set by hand.
    const divider = page.getByRole('separator', { name: 'Resize the chats' }).first();
    const { x, y, height } = (await divider.boundingBox())!;
    await page.mouse.move(x + 4, y + height / 4);
    await page.mouse.down();
    await page.mouse.move(x + 104, y + height / 4, { steps: 4 });
    await page.mouse.up();
    arrangement = await places(page);

    await page.setViewportSize({ width: 900, height: 600 });
    // Wren, dropped last, is the one still shown; the other three turn into buttons.
    await eventually(async () => expect(await tabs(page).allInnerTexts()).toEqual(['Otto', 'Pip', 'Juno']));
    await page.setViewportSize({ width: 1440, height: 900 });
    await eventually(async () => expect(await places(page)).toEqual(arrangement));
  }
  await using application = await open();
  const { page } = application;
  await eventually(async () => expect(await places(page)).toEqual(arrangement));

  // The keys lead from chat to chat, and close one; the next chat has its room and the cursor.
  const writesTo = (name: string) => page.locator(`:focus[aria-label="Message to ${name}"]`).waitFor();
  await page.getByRole('textbox', { name: 'Message to Wren' }).click();
  await page.keyboard.press('Control+Alt+ArrowLeft');
  await writesTo('Pip');
  await page.keyboard.press('Control+Alt+KeyW');
  await writesTo('Wren');
  // Pip takes the pane of Wren, which is why Wren is missing from the last check.
  await page.getByRole('button', { name: 'Back to Pip' }).click();
  await page.keyboard.type('Hello');
  await page
    .getByRole('textbox', { name: 'Message to Pip' })
    .filter({ hasText: /^Hello$/ })
    .waitFor();
  // Whoever finds an agent while writing to another writes to the one that was found.
  await page.keyboard.press('Control+KeyK');
  await page.keyboard.type('Juno');
  // Enter before the result is listed could choose something else or nothing.
  await page
    .getByRole('option')
    .filter({ hasText: /^Juno$/ })
    .waitFor();
  await page.keyboard.press('Enter');
  await writesTo('Juno');
  // Juno already had a pane, so finding it moves the cursor there and adds none.
  expect(await page.locator('[data-pane-id]').evaluateAll((panes) => panes.map(({ ariaLabel }) => ariaLabel))).toEqual([
    'Otto',
    'Juno',
    'Pip',
  ]);
});
