/*
 * Follows one deletion through the window of the application, across a page reload, two kills and
 * two new starts. The three runs share one user data folder, so a later run sees only what the
 * killed one left behind. Juno is deleted and brought back, then Otto is deleted and left alone
 * until the count of agents drops. The helpers build on each other, and each waits for what it
 * caused before the next step begins.
 */
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';

/** What a page offers to the functions below, which run in it. */
declare const tevu: BridgeObject;

/** The agents of all spaces. */
const agentIds = ({ page }: ApplicationUnderTest): Promise<string[]> =>
  page.evaluate(async () => {
    // A refused answer becomes an empty list, so a check for two agents or one fails on it instead
    // of passing by accident.
    const answer = await tevu.projectSpaces.ownership('local');
    return answer.ok ? Object.keys(answer.value.agents) : [];
  });

/**
 * The name matches as a part of a longer one, and a strict locator refuses several matches, hence
 * first().
 */
const chat = (page: Page, name: string) =>
  page.getByRole('complementary', { name: 'Chats' }).getByRole('button', { name }).first();
const askToRemove = async (page: Page, name: string): Promise<void> => {
  await chat(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete' }).click();
};
const remove = async (page: Page, name: string): Promise<void> => {
  await askToRemove(page, name);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByText(`Deleted ${name}`).waitFor();
};

test('a deleted agent can still be had back after a reload and a kill, and goes once its time is up', async () => {
  const userData = await temporaryFolder();
  {
    await using application = await startApplication({ userData });
    const { page } = application;
    await AgentUnderTest.create(application, 'Otto');
    await AgentUnderTest.create(application, 'Juno');
    await askToRemove(page, 'Juno');
    const question = page.getByRole('alertdialog');
    await question.getByText('The files in its own folder are erased too.').waitFor();
    // The focus on Cancel is what makes the Enter below decline the question; with the focus on
    // Delete the same key would erase Juno.
    await expect
      .poll(() => question.getByRole('button', { name: 'Cancel' }).evaluate((button) => button.matches(':focus')))
      .toBe(true);
    await page.keyboard.press('Enter');
    await question.waitFor({ state: 'detached' });
    // count() does not wait, so the dialog has to be gone before it is read.
    expect(await chat(page, 'Juno').count()).toBe(1);
    await remove(page, 'Juno');
    await page.reload();
    await page.getByText('Deleted Juno').waitFor();
    expect(await chat(page, 'Juno').count()).toBe(0);
    await application.kill();
  }
  {
    await using application = await startApplication({ userData });
    const { page } = application;
    await page.getByRole('button', { name: 'Undo' }).click();
    await chat(page, 'Juno').waitFor();
    await application.kill();
  }
  await using application = await startApplication({ userData });
  const { page } = application;
  await chat(page, 'Juno').waitFor();
  await remove(page, 'Otto');
  expect(await page.getByText('Deleted Juno').count()).toBe(0);
  // Otto has left the list of chats but is still owned: Juno and Otto make two, and the last line
  // waits for one.
  expect(await agentIds(application)).toHaveLength(2);

  // The person goes on in another space meanwhile.
  await page.getByRole('button', { name: 'New space' }).click();
  await page.keyboard.type('Clients');
  await page.keyboard.press('Enter');
  await page.getByText('Your agents need a program').waitFor();
  await eventually(async () => expect(await agentIds(application)).toHaveLength(1));
});
