import { writeClipboardText } from '@tevu/ui/clipboard.ts';
import { copyMessageWithAttachments } from '../../../composer/editor/clipboard.ts';
import type { AgentMessage } from '../../model/agent-message.ts';

/** A composer that it is pasted into gets its files, too. */
export const copyMessage = ({ body, attachments = [] }: AgentMessage): Promise<void> =>
  attachments.length > 0 ? copyMessageWithAttachments(body, body, attachments) : writeClipboardText(body);
