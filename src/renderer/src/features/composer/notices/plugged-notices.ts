import type { Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';
import type { AgentChatTarget } from '../../conversation/model/chat-target.ts';

export interface ChatNoticeProps {
  readonly target: AgentChatTarget;
  /** Opens the choice of the agent's model, where providers are connected, too. */
  readonly onChooseModel: () => void;
}

/** What a person should know before writing on, from the default export of a `*.composer-notice.ts`. */
export interface PluggedNotice extends Plug {
  /** Drawn once in each composer. It draws a `ComposerNotice`, or nothing. */
  readonly content: Component<ChatNoticeProps>;
}

export const pluggedNotices = plugsOf<PluggedNotice>(
  import.meta.glob<PluggedNotice>('../../**/*.composer-notice.ts', { eager: true, import: 'default' }),
);
