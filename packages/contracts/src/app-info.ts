/** What the pages learn of the application that they run in. */
import { modelId, providerId } from './agents.ts';
import {
  anyText,
  boolean,
  type Decoder,
  decoder,
  fieldDecoder,
  identifier,
  listing,
  nullable,
  oneOf,
  optional,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';

const info = record({
  platform: oneOf(['darwin', 'win32', 'linux']),
  variant: oneOf(['production', 'dev', 'preview']),
  /** Whom the build was made for. */
  channel: oneOf(['prod', 'internal']),
  /** The hash of the commit that it was built from. */
  commit: text(40),
  analyticsCaptureUrl: optional(anyText),
  name: anyText,
  version: anyText,
});
export interface AppInfo extends TypeOf<typeof info> {}
export const decodeAppInfo: Decoder<AppInfo> = fieldDecoder<AppInfo>(info, 'Invalid app info.');

const setup = record({ preferredProvider: nullable(providerId), preferredModel: nullable(modelId), completed: boolean });
/** Whether the first-run steps are done, and the model chosen in them. */
export interface AppSetupState extends TypeOf<typeof setup> {}
export const decodeAppSetupState: Decoder<AppSetupState> = fieldDecoder<AppSetupState>(setup, 'Invalid setup state.');

const chatWindow = record({ serverId: identifier, agentId: identifier });
/** The one chat that a chat window shows. */
export interface ChatWindowTarget extends TypeOf<typeof chatWindow> {}
export const decodeChatWindowTarget: Decoder<ChatWindowTarget> = decoder<ChatWindowTarget>(chatWindow, 'Invalid chat window.');
export const decodeChatWindowTargets: Decoder<ChatWindowTarget[]> = decoder(
  listing<ChatWindowTarget>(chatWindow, 'chat window'),
  'Invalid chat windows.',
);
