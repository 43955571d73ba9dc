import { fileQuoteTarget } from '@tevu/contracts/message-markers';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { type AttachmentAction, type MessageScope, MessageScopeProvider } from '@tevu/ui/features/message-text/message-scope.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, type ParentProps, Show } from 'solid-js';
import { appPort } from '../../../ports.ts';
import { useComposers } from '../../composer/composers-context.tsx';
import { isMac, useFileManager } from '../../window/platform-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { chatHistoryShortcut } from '../../workspace/chat-history.ts';
import { useNavigation } from '../../workspace/navigation-context.tsx';
import { chatKey } from '../model/chat-target.ts';
import { panelFilesOf } from '../panel/files/panel-files.ts';
import { useSidePanel } from '../panel/side-panel-context.ts';
import { useAgentChatView } from '../timeline/chat-view.ts';
import { useUiErrors } from '../ui-errors-context.tsx';
import './chat-content.css';
import { attachmentsOf, type ChatFile, canShow, createChatFiles } from './files/chat-files.ts';
import { FileDialog } from './files/file-dialog.tsx';
import { createPictureFiles } from './files/picture-files.ts';

/**
 * Stands around everything that draws what is said in an agent's chat: it knows what the words refer to, and what happens when a
 * person presses it.
 */
export const ChatContent = (props: ParentProps) => {
  const text = useText();
  const { agentList, agentOf } = useAgents();
  const { selectAgent } = useNavigation();
  const composers = useComposers();
  const { appendUiError } = useUiErrors();
  const { chat, quotes, target } = useAgentChatView();
  const { openSidePanelPane, sidePanelOpen } = useSidePanel();
  const files = createChatFiles(target, () => attachmentsOf(chat));
  const pictures = createPictureFiles(files);
  const [shown, setShown] = createSignal<ChatFile>();
  const show = (file: ChatFile): void => {
    if (!sidePanelOpen()) return void setShown(file);
    panelFilesOf(chatKey(target)).open(file);
    openSidePanelPane('files');
  };
  const act = (file: ChatFile, action: AttachmentAction): void => {
    const fallback = text.t(action === 'download' ? 'attachment.error.download' : 'attachment.error.open');
    files.act(file, action).catch((failure) => toast.error(text.errorMessage(failure, fallback)));
  };

  const scope: MessageScope = {
    get agents() {
      return agentList();
    },
    agentFace: (agentId) => <AgentAvatar agent={agentOf(agentId)} motion="idle" class="chat-content-face" />,
    fileManager: useFileManager(),
    onSelectAgent: selectAgent,
    onOpenLink: (address) =>
      void appPort()
        .openUrl(address)
        .catch((failure) => appendUiError(target, failure, text.t('composer.error.openLink'))),
    get workspacePath() {
      return agentOf(target.id)?.workspacePath;
    },
    onOpenFile: show,
    onDownloadFile: (file) => act(file, 'download'),
    onOpenQuote: (id, passage) => {
      const file = fileQuoteTarget(id);
      if (file) return show(files.quoted(file));
      quotes.open(id, passage).catch(() => toast.error(text.t('chat.messageUnavailable')));
    },
    onPreviewAttachment: (attachment) => show({ kind: 'attachment', attachment }),
    canPreviewAttachment: canShow,
    onAttachmentAction: (attachment, action) => act({ kind: 'attachment', attachment }, action),
    loadPictureFile: pictures.load,
    onComposeMessage: (words) => composers.insertText(target, words),
    isNavigationShortcut: (event) => chatHistoryShortcut(event, isMac) !== null,
  };
  return (
    <MessageScopeProvider value={scope}>
      {props.children}
      <Show when={shown()}>
        {(file) => <FileDialog file={file()} files={files} onOpen={setShown} onClose={() => setShown(undefined)} />}
      </Show>
    </MessageScopeProvider>
  );
};
