/*
 * Merges the English error and status texts, plus the default name of a space, into a set that can
 * be loaded without the rest of the interface. The index module builds on the result and adds its
 * own areas. A new error or status module has to be imported and listed here to take part.
 */
import { merge, type TextsOf } from '../../define-messages.ts';
import errorAgent from './error/agent.ts';
import errorApp from './error/app.ts';
import errorAttachment from './error/attachment.ts';
import errorAuth from './error/auth.ts';
import errorBackend from './error/backend.ts';
import errorConnector from './error/connector.ts';
import errorCustomize from './error/customize.ts';
import errorHost from './error/host.ts';
import errorImport from './error/import.ts';
import errorKind from './error/kind.ts';
import errorMcp from './error/mcp.ts';
import errorProvider from './error/provider.ts';
import errorReference from './error/reference.ts';
import errorRemote from './error/remote.ts';
import errorSkill from './error/skill.ts';
import errorStorage from './error/storage.ts';
import errorTeam from './error/team.ts';
import errorVault from './error/vault.ts';
import errorVoice from './error/voice.ts';
import errorWorkflow from './error/workflow.ts';
import space from './space.ts';
import statusAgent from './status/agent.ts';
import statusComputerUse from './status/computerUse.ts';
import statusFriends from './status/friends.ts';
import statusHost from './status/host.ts';
import statusMedia from './status/media.ts';
import statusProvider from './status/provider.ts';
import statusRemote from './status/remote.ts';

/**
 * Only one text is picked from the space module, so its other texts stay out of enSource. The
 * literal key in that object keeps the name in the derived types, and the const assertion keeps
 * the entries apart as a tuple.
 */
const areas = [
  { 'space.defaultName': space['space.defaultName'] },
  errorAgent,
  errorApp,
  errorAttachment,
  errorAuth,
  errorBackend,
  errorConnector,
  errorCustomize,
  errorHost,
  errorImport,
  errorKind,
  errorMcp,
  errorProvider,
  errorReference,
  errorRemote,
  errorSkill,
  errorStorage,
  errorTeam,
  errorVault,
  errorVoice,
  errorWorkflow,
  statusAgent,
  statusComputerUse,
  statusFriends,
  statusHost,
  statusMedia,
  statusProvider,
  statusRemote,
] as const;

/**
 * Derived from the list, so a key added to a listed module appears here without a second edit.
 */
export interface SourceTexts extends TextsOf<typeof areas> {}
/**
 * Narrower than MessageKey: interface texts such as menu.cut are not part of it.
 */
export type SourceKey = keyof SourceTexts;

/**
 * The texts that reach a screen in English, from the main process, a host or a member's application, and are translated
 * there. Pages that need no other text load these alone.
 */
export const enSource = merge(areas);
