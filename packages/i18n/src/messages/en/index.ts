/*
 * Joins the English message modules into one object and derives the matching types from the same
 * list. The error and status texts are not listed here; they arrive through enSource, which
 * source.ts has already merged. A new module needs both an import and an entry in areas, or its
 * keys are missing from en as well as from MessageKey.
 */
import { merge, type TextsOf } from '../../define-messages.ts';
import account from './account.ts';
import agent from './agent.ts';
import agentSettings from './agentSettings.ts';
import app from './app.ts';
import attachment from './attachment.ts';
import avatar from './avatar.ts';
import browser from './browser.ts';
import channel from './channel.ts';
import chat from './chat.ts';
import common from './common.ts';
import composer from './composer.ts';
import computerUse from './computerUse.ts';
import connector from './connector.ts';
import conversation from './conversation.ts';
import customize from './customize.ts';
import customProvider from './customProvider.ts';
import diagram from './diagram.ts';
import dialog from './dialog.ts';
import files from './files.ts';
import format from './format.ts';
import friends from './friends.ts';
import importing from './import.ts';
import island from './island.ts';
import marketplace from './marketplace.ts';
import mcp from './mcp.ts';
import memory from './memory.ts';
import menu from './menu.ts';
import messengers from './messengers.ts';
import notification from './notification.ts';
import onboarding from './onboarding.ts';
import plugin from './plugin.ts';
import preview from './preview.ts';
import project from './project.ts';
import prompt from './prompt.ts';
import provider from './provider.ts';
import queue from './queue.ts';
import remoteDesktop from './remoteDesktop.ts';
import routine from './routine.ts';
import server from './server.ts';
import serverFlow from './server-flow.ts';
import settings from './settings.ts';
import sharedTable from './sharedTable.ts';
import sidebar from './sidebar.ts';
import skill from './skill.ts';
import { enSource, type SourceTexts } from './source.ts';
import space from './space.ts';
import startup from './startup.ts';
import uiBlock from './uiBlock.ts';
import update from './update.ts';
import usage from './usage.ts';
import vault from './vault.ts';
import window from './window.ts';
import workflow from './workflow.ts';

/**
 * The const assertion keeps a tuple with the type of each module; a plain array would widen to a
 * union of them. The space module is listed whole although enSource already brings
 * space.defaultName. Both read the same module, so the text is the same whichever is merged last.
 */
const areas = [
  common,
  format,
  account,
  agent,
  agentSettings,
  app,
  attachment,
  avatar,
  browser,
  channel,
  chat,
  composer,
  computerUse,
  connector,
  conversation,
  customProvider,
  customize,
  diagram,
  dialog,
  files,
  friends,
  importing,
  island,
  marketplace,
  mcp,
  memory,
  menu,
  messengers,
  notification,
  onboarding,
  plugin,
  preview,
  project,
  prompt,
  provider,
  queue,
  remoteDesktop,
  routine,
  server,
  serverFlow,
  settings,
  sharedTable,
  sidebar,
  skill,
  space,
  startup,
  uiBlock,
  update,
  usage,
  vault,
  window,
  workflow,
] as const;

/**
 * Both parents contain space.defaultName, which an interface accepts because the two property
 * types agree.
 */
export interface Texts extends SourceTexts, TextsOf<typeof areas> {}
/**
 * A union of the literal keys, so a misspelt key fails the type check instead of showing up on
 * screen.
 */
export type MessageKey = keyof Texts;

/** Every text of the interface. English is written first; the other languages translate its keys. */
export const en = merge([enSource, ...areas]);
