/**
 * Visual replies: pages of their own, with scripts, that agents show in a chat. A page stands in a sandboxed frame and can only
 * ask the application for things, in JSON-RPC messages between the two windows. Both ends read this module.
 */
import { VISUAL_REPLY_ITEM_TYPE_PREFIX } from './conversation-item-types.ts';
import { schemeAddress, schemeOrigin } from './custom-schemes.ts';
import { isWebAddress } from './external-links.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import type { AttachmentSummary } from './ipc-attachments.ts';
import { isDynamicRecord, isString } from './runtime-values.ts';

/** Of the frame, and of every served page: scripts run, in an origin of their own. */
export const CHAT_VISUAL_FRAME_SANDBOX = 'allow-scripts';

export const isChatVisualMimeType = (type: string): boolean => type === 'text/html';

/* ----------------------------------------------------------------- reply */

const HEIGHT = { least: 40, most: 2000, usual: 240 } as const;
const inBounds = (height: number): number => Math.min(Math.max(height, HEIGHT.least), HEIGHT.most);
const finite = (value: number | undefined): value is number => value !== undefined && Number.isFinite(value);

export interface ChatVisualReply {
  /** The page. */
  readonly attachment: AttachmentSummary;
  /** What the agent asked for, in pixels. */
  readonly height?: number;
}

/** The visual reply that a message is, if it is one. */
export const chatVisualReply = (message: {
  readonly itemType?: string | undefined;
  readonly attachments?: readonly AttachmentSummary[] | undefined;
}): ChatVisualReply | undefined => {
  const [attachment, ...others] = message.attachments ?? [];
  if (!message.itemType?.startsWith(VISUAL_REPLY_ITEM_TYPE_PREFIX) || !attachment || others.length > 0) return undefined;
  if (!isChatVisualMimeType(attachment.mimeType)) return undefined;
  const height = message.itemType.slice(VISUAL_REPLY_ITEM_TYPE_PREFIX.length);
  return /^\d{1,4}$/.test(height) ? { attachment, height: inBounds(Number(height)) } : { attachment };
};

/** What was asked for is the most: a page that is higher scrolls, and one that still loads moves nothing. */
export const chatVisualFrameHeight = (reported: number | undefined, requested: number | undefined): number => {
  const limit = finite(requested) ? inBounds(requested) : undefined;
  if (!finite(reported)) return limit ?? HEIGHT.usual;
  return Math.min(inBounds(reported), limit ?? HEIGHT.most);
};

/** Where a page is served, from the address at which its file is. */
export const chatVisualPageUrl = (previewUrl: string | null | undefined): string | undefined => {
  if (!previewUrl || !URL.canParse(previewUrl)) return undefined;
  const { origin, pathname } = new URL(previewUrl);
  const path = pathname.slice(1);
  if (origin === schemeOrigin('attachment') && /^[^/]+$/.test(path)) return schemeAddress('visual', `file/${path}`);
  return origin === schemeOrigin('remoteAttachment') && /^[^/]+\/[^/]+$/.test(path)
    ? schemeAddress('remoteVisual', path)
    : undefined;
};

/* -------------------------------------------------------------- messages */

/** From the page to the application. */
export const CHAT_VISUAL_METHODS = {
  sizeChanged: 'ui/notifications/size-changed',
  openLink: 'ui/open-link',
  requestDisplayMode: 'ui/request-display-mode',
  message: 'ui/message',
  updateModelContext: 'ui/update-model-context',
  openImage: 'ui/notifications/open-image',
  keyDown: 'ui/notifications/key-down',
} as const;

export const CHAT_VISUAL_DISPLAY_MODES = ['inline', 'fullscreen'] as const;
export type ChatVisualDisplayMode = (typeof CHAT_VISUAL_DISPLAY_MODES)[number];

export const CHAT_VISUAL_CONTEXT_LIMIT = 16_000;
const CONTENT_BLOCK_LIMIT = 32;
const KEY_LIMIT = 32;
const IMAGE_SOURCE_LIMIT = 8_000_000;
const IMAGE_NAME_LIMIT = 200;

export interface ChatVisualKey {
  readonly key: string;
  readonly code: string;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
  readonly shiftKey: boolean;
  readonly altKey: boolean;
}

type RequestId = string | number;

export type ChatVisualMessage =
  | { readonly kind: 'size'; readonly height: number }
  | { readonly kind: 'open-link'; readonly id: RequestId; readonly url: string }
  | { readonly kind: 'display-mode'; readonly id: RequestId; readonly mode: ChatVisualDisplayMode }
  | { readonly kind: 'message'; readonly id: RequestId; readonly text: string }
  | { readonly kind: 'context'; readonly id: RequestId; readonly text: string }
  /** A request that asked for something impossible: it gets an answer all the same. */
  | { readonly kind: 'refused'; readonly id: RequestId }
  | { readonly kind: 'open-image'; readonly src: string; readonly name: string }
  | { readonly kind: 'key'; readonly key: ChatVisualKey };

/** The text of a list of content blocks, when they are all text and together within the limit. */
export const contentText = (content: unknown, limit: number): string | undefined => {
  if (!Array.isArray(content) || content.length > CONTENT_BLOCK_LIMIT) return undefined;
  const texts = content.map((block: unknown) =>
    isDynamicRecord(block) && block.type === 'text' && isString(block.text) && block.text.length <= limit
      ? block.text
      : undefined,
  );
  if (texts.includes(undefined)) return undefined;
  const text = texts.join('\n').trim();
  return text.length <= limit ? text : undefined;
};

type Parameters = Readonly<Record<string, unknown>>;

const requestOf = (method: unknown, id: RequestId, parameters: Parameters): ChatVisualMessage | undefined => {
  switch (method) {
    case CHAT_VISUAL_METHODS.openLink: {
      const { url } = parameters;
      const isOpenable = isWebAddress(url) && url.length <= INPUT_LIMITS.browserUrl;
      return isOpenable ? { kind: 'open-link', id, url } : { kind: 'refused', id };
    }
    case CHAT_VISUAL_METHODS.requestDisplayMode: {
      const mode = CHAT_VISUAL_DISPLAY_MODES.find((known) => known === parameters.mode);
      return mode ? { kind: 'display-mode', id, mode } : { kind: 'refused', id };
    }
    case CHAT_VISUAL_METHODS.message: {
      const text = parameters.role === 'user' ? contentText(parameters.content, INPUT_LIMITS.messageText) : undefined;
      return text ? { kind: 'message', id, text } : { kind: 'refused', id };
    }
    case CHAT_VISUAL_METHODS.updateModelContext: {
      const text = contentText(parameters.content, CHAT_VISUAL_CONTEXT_LIMIT);
      return text === undefined ? { kind: 'refused', id } : { kind: 'context', id, text };
    }
    default:
      return undefined;
  }
};

const isPicture = (address: unknown): address is string =>
  isString(address) &&
  address.length <= IMAGE_SOURCE_LIMIT &&
  /^data:image\/(?:png|jpeg|gif|webp|avif|svg\+xml)[;,]/i.test(address);
const isKeyText = (value: unknown): value is string => isString(value) && value.length <= KEY_LIMIT;
const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';

const keyOf = ({ key, code, metaKey, ctrlKey, shiftKey, altKey }: Parameters): ChatVisualKey | undefined => {
  if (!isKeyText(key) || key === '' || !isKeyText(code)) return undefined;
  if (!isFlag(metaKey) || !isFlag(ctrlKey) || !isFlag(shiftKey) || !isFlag(altKey)) return undefined;
  return metaKey || ctrlKey || key === 'Escape' ? { key, code, metaKey, ctrlKey, shiftKey, altKey } : undefined;
};

const notificationOf = (method: unknown, parameters: Parameters): ChatVisualMessage | undefined => {
  switch (method) {
    case CHAT_VISUAL_METHODS.sizeChanged: {
      const { height } = parameters;
      return typeof height === 'number' && Number.isFinite(height) && height >= 0 ? { kind: 'size', height } : undefined;
    }
    case CHAT_VISUAL_METHODS.openImage: {
      const { src, name = '' } = parameters;
      const isNamed = isString(name) && name.length <= IMAGE_NAME_LIMIT;
      return isPicture(src) && isNamed ? { kind: 'open-image', src, name } : undefined;
    }
    case CHAT_VISUAL_METHODS.keyDown: {
      const key = keyOf(parameters);
      return key && { kind: 'key', key };
    }
    default:
      return undefined;
  }
};

/** What a page asks for. A page can post anything, so whatever is not exactly a message is nothing. */
export const parseChatVisualMessage = (data: unknown): ChatVisualMessage | undefined => {
  if (!isDynamicRecord(data) || data.jsonrpc !== '2.0' || !isDynamicRecord(data.params)) return undefined;
  const { id, method, params } = data;
  const isRequest = (isString(id) && id.length <= INPUT_LIMITS.identifier) || (typeof id === 'number' && Number.isFinite(id));
  return (isRequest ? requestOf(method, id as RequestId, params) : undefined) ?? notificationOf(method, params);
};

/** The answer to a request of a page. */
export const chatVisualReplyMessage = (id: RequestId, result: unknown) => ({ jsonrpc: '2.0', id, result }) as const;

/* ----------------------------------------------------------------- theme */

export interface ChatVisualTheme {
  /** Custom properties and their values. */
  readonly theme?: Readonly<Record<string, string>> | undefined;
  readonly appearance?: 'light' | 'dark' | undefined;
}

export const CHAT_VISUAL_THEME_METHOD = 'ui/notifications/host-context-changed';
/** Tells a page how the application looks now. */
export const chatVisualThemeMessage = (theme: ChatVisualTheme) =>
  ({ jsonrpc: '2.0', method: CHAT_VISUAL_THEME_METHOD, params: { style: themeStyle(theme) } }) as const;

/** Declarations that cannot end the rule that they stand in. */
export const themeStyle = ({ theme = {}, appearance }: ChatVisualTheme): string => {
  const kept = Object.entries(theme).filter(([name, value]) => /^--[\w-]+$/.test(name) && !/[<>{};]/.test(value));
  const declarations = [...(appearance ? [['color-scheme', appearance]] : []), ...kept].map(
    ([name, value]) => `${name}:${value};`,
  );
  return declarations.length === 0 ? '' : `:root{${declarations.join('')}}`;
};
