/*
 * Chats with an agent in two runs on one data folder. The first is driven through the page: it
 * creates the agent, gets a diagram, and reads a colour from the styles. The second is only
 * launched on a separate screen, where the test sends keys and judges by counting pixels of known
 * colours.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { Screen } from './support/screen.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';
import { needPrograms, SCREEN_PROGRAMS } from './support/system-programs.ts';

/**
 * The fill colour marks the diagram: it covers a large area only if the source was really drawn.
 */
const diagram = (colour: string) => `\`\`\`mermaid\nflowchart LR\n  A --> B\n  style A fill:${colour}\n\`\`\``;

test('a person chats in a window that is no browser, and no debugger helps the page along', async (context) => {
  needPrograms(context, ...SCREEN_PROGRAMS);
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, {
    turns: [
      { when: 'first', steps: [{ say: diagram('#ff00aa') }] },
      // The blocks make the colour of a string easy to find.
      { when: 'second', steps: [{ say: `\`\`\`ts\nconst bar = '████████';\n\`\`\`\n\n${diagram('#00aaff')}` }] },
    ],
  });
  const userData = join(folder, 'data');
  let stringColour = '';
  {
    await using application = await startApplication({ userData, environment: codex.environment });
    const ann = await AgentUnderTest.create(application, 'Ann');
    await application.page.getByRole('complementary', { name: 'Chats' }).getByText('Ann', { exact: true }).click();
    await ann.send('The first');
    // Two texts are the message and its answer.
    await eventually(async () => expect(await ann.texts()).toHaveLength(2));
    await application.page.getByRole('img', { name: 'diagram' }).waitFor();
    // Read now, since the second run offers no way to ask the page for its styles.
    stringColour = await application.page.evaluate<string>(
      "getComputedStyle(document.documentElement).getPropertyValue('--tevu-file-green')",
    );
  }

  await using screen = await Screen.open();
  await using _application = new ApplicationUnderTest(userData, {
    userData,
    environment: { ...codex.environment, ...screen.environment, TEVU_DEV_DEBUG_PORT: '' },
  });
  // The first diagram comes from the stored chat, which therefore has to be open again without a
  // click.
  await eventually(async () => expect(await screen.count(0xff00aa)).toBeGreaterThan(1000));
  const [window = ''] = (await screen.control('search', '--onlyvisible', '--class', 'tevu')).split('\n');
  await screen.control('windowsize', window, '400', '300');
  // Asked for 400 by 300, the window stays at its smallest size.
  await eventually(async () => expect(await screen.control('getwindowgeometry', window)).toContain('480x480'));
  // In a browser these would close the window, load the page again, and open tools beside it.
  await screen.control('key', 'ctrl+w', 'ctrl+r', 'F12', 'shift+Escape');
  await screen.control('type', 'The second');
  await screen.control('key', 'Return');
  await eventually(async () => expect(await screen.count(0x00aaff)).toBeGreaterThan(1000));
  // The same single id means that the window was neither closed and opened anew nor joined by
  // another.
  expect(await screen.control('search', '--onlyvisible', '--class', 'tevu')).toBe(window);
  // The style holds a colour such as `#00ff00`; without its first character it is read as
  // hexadecimal, 0x00ff00. Finding it in the picture shows that the code block was coloured.
  await eventually(async () => expect(await screen.count(Number.parseInt(stringColour.slice(1), 16))).toBeGreaterThan(200));
});
