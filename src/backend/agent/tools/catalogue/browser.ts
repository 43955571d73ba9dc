/** The embedded browser, in a namespace of its own. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import * as z from 'zod';
import { filled, id, path, tool } from './tool-definition.ts';

const tabId = id.describe('A tab, as list_tabs lists it.');
const text = z.string().max(INPUT_LIMITS.browserActionText);
const url = filled(INPUT_LIMITS.browserUrl);
const coordinate = z.number().min(-INPUT_LIMITS.browserCoordinate).max(INPUT_LIMITS.browserCoordinate);
const timeoutMs = z.number().int().min(1).max(120_000).optional();
const dimension = z.number().int().min(1).max(INPUT_LIMITS.browserDimension).optional();
const target = z
  .discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('ref'), ref: id, revision: z.number().int().min(0) }),
    z.strictObject({ kind: z.literal('role'), role: filled(100), name: text.optional(), exact: z.boolean().optional() }),
    z.strictObject({ kind: z.literal('text'), text, exact: z.boolean().optional() }),
    z.strictObject({ kind: z.literal('css'), selector: filled(2000) }),
    z.strictObject({ kind: z.literal('point'), x: coordinate, y: coordinate }),
  ])
  .describe('An element. Prefer the ref and revision of the newest snapshot.');
const onTab = { tabId, timeoutMs };
const onElement = { ...onTab, target };

export const browserTools = {
  open: tool('Opens a page in a new tab.', { url, timeoutMs }),
  list_tabs: tool('Lists your tabs.', {}),
  status: tool('Tells the state of the browser and its tabs.', {}),
  snapshot: tool('Reads a page: its text and the elements with which you can act.', {
    ...onTab,
    image: z.enum(['auto', 'always', 'never']).optional(),
  }),
  screenshot: tool('Takes a picture of a page.', onTab),
  close_tab: tool('Closes a tab.', { tabId }),
  navigate: tool('Goes to an address, or back, forward or to the same page again.', {
    ...onTab,
    url: url.optional(),
    direction: z.enum(['back', 'forward', 'reload']).optional(),
  }),
  click: tool('Clicks an element.', {
    ...onElement,
    button: z.enum(['left', 'middle', 'right']).optional(),
    clicks: z.literal([1, 2]).optional(),
  }),
  type: tool('Types into a field. Never type passwords or codes: use submit_secret.', {
    ...onTab,
    target: target.optional(),
    text,
    mode: z.enum(['replace', 'append']).optional(),
    submit: z.boolean().optional(),
  }),
  fill_fields: tool('Fills several fields of a form at once.', {
    ...onTab,
    fields: z.array(z.strictObject({ target, text })).min(1).max(50),
  }),
  press: tool('Presses a key or a combination, such as Control+A.', { ...onTab, key: filled(100) }),
  hover: tool('Moves the pointer over an element.', onElement),
  scroll: tool('Scrolls a page or an element.', {
    ...onTab,
    target: target.optional(),
    deltaX: coordinate.optional(),
    deltaY: coordinate.optional(),
  }),
  select_option: tool('Chooses options of a list.', { ...onElement, options: z.array(text).min(1).max(100) }),
  set_checked: tool('Sets a checkbox or switch.', { ...onElement, checked: z.boolean() }),
  drag: tool('Drags one element to another.', { ...onTab, from: target, to: target }),
  upload_files: tool('Puts files of your workspace into a file field.', {
    ...onElement,
    paths: z.array(path).min(1).max(INPUT_LIMITS.attachments),
  }),
  wait_for: tool('Waits until a page shows something.', {
    ...onTab,
    target: target.optional(),
    text: text.optional(),
    url: url.optional(),
    state: z.enum(['load', 'domcontentloaded', 'dom-quiet']).optional(),
  }),
  evaluate: tool('Runs JavaScript in a page. Secrets are not filled in on that site afterwards.', {
    ...onTab,
    expression: filled(INPUT_LIMITS.browserActionText),
  }),
  set_environment: tool('Shows a page as on another screen.', {
    tabId,
    preset: z.enum(['desktop', 'tablet', 'mobile', 'custom', 'fill']).optional(),
    width: dimension,
    height: dimension,
    deviceScaleFactor: z.number().min(0.5).max(4).optional(),
    colorScheme: z.enum(['light', 'dark', 'system']).optional(),
    reducedMotion: z.boolean().optional(),
  }),
  recording_start: tool('Records a tab as a video.', { tabId }),
  recording_stop: tool('Ends the recording and shows it to the user.', { tabId }),
  fill_card: tool('Fills a saved payment card into a page. You never see it, and the user allows each page.', {
    ...onTab,
    cardId: id,
    targets: z.strictObject({
      number: target,
      expiry: target.optional(),
      expiryMonth: target.optional(),
      expiryYear: target.optional(),
      securityCode: target.optional(),
      name: target.optional(),
    }),
  }),
  request_takeover: tool('Asks the user to do something in a tab that only a person can do.', {
    tabId,
    reason: filled(INPUT_LIMITS.promptQuestion),
  }),
  submit_secret: tool('Asks the user for a password or code and types it into a page. You never see it.', {
    tabId,
    method: z.enum(['password', 'otp', 'authenticator']),
    targets: z.array(target).min(1).max(12),
    digits: z.number().int().min(4).max(12).optional(),
    submitTarget: target.optional(),
    username: text.optional(),
    loginId: id.optional().describe('A saved login, as list_logins lists it.'),
  }),
  list_logins: tool('Lists the saved logins for the page of a tab, without their passwords.', { tabId }),
  list_vault_items: tool('Lists what the user saved for you in the vault, without secrets.', {}),
  save_vault_item: tool('Asks the user to save a login in the vault.', {
    tabId,
    name: filled(INPUT_LIMITS.accountName),
    username: text.optional(),
  }),
};
