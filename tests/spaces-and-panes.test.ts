import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../src/backend/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

declare const tevu: BridgeObject;

const panes = (page: Page) => page.locator('[data-pane-id]');
/** The open chats in reading order, and where each of them stands. */
const arrangement = async (page: Page) => {
  const names = await panes(page).evaluateAll((found) => found.map((pane) => pane.getAttribute('aria-label')));
  const boxes = await Promise.all((await panes(page).all()).map((pane) => pane.boundingBox()));
  return names.map((name, index) => ({ name, box: boxes[index] }));
};
const names = async (page: Page) => (await arrangement(page)).map(({ name }) => name);

/** Drops a chat on a pane, as from the sidebar. */
const drop = async (page: Page, agentId: string, onto: string, edge: 'right' | 'bottom') => {
  const pane = page.getByRole('region', { name: onto });
  const { x, y, width, height } = (await pane.boundingBox())!;
  const place = edge === 'right' ? { x: x + width - 9, y: y + height / 2 } : { x: x + width / 2, y: y + height - 9 };
  const dataTransfer = await page.evaluateHandle((chatId) => {
    const transfer = new DataTransfer();
    transfer.setData('application/x-tevu-chat', chatId);
    return transfer;
  }, agentId);
  for (const type of ['dragover', 'drop']) await pane.dispatchEvent(type, { dataTransfer, clientX: place.x, clientY: place.y });
};
