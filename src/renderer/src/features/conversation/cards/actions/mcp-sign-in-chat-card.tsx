import type { McpServerConfig } from '@tevu/contracts/mcp-servers';
import { KeyRoundIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal } from 'solid-js';
import { ChatActionCard, type ChatActionStatus } from './chat-action-card.tsx';

interface McpSignInChatCardProps {
  readonly config: Pick<McpServerConfig, 'name' | 'url'>;
  readonly signedIn: boolean;
  /** Gets the element that has the focus, which takes it back afterwards. */
  readonly onSignIn?: ((focused: HTMLElement | null) => void) | undefined;
  /** Sends the agent a message; answers whether it was taken. */
  readonly onContinue: (text: string) => boolean;
}

/** Queries and fragments may hold secrets. */
const shownAddress = (address: string): string => {
  if (!URL.canParse(address)) return address;
  const { origin, pathname } = new URL(address);
  return origin + pathname;
};

/** A tool server that an agent has added waits for the person's sign-in. */
export const McpSignInChatCard = (props: McpSignInChatCardProps) => {
  const { t } = useText();
  const [isSent, setSent] = createSignal(false);
  const name = (): string => props.config.name;
  const status = (): ChatActionStatus => {
    if (isSent()) return { kind: 'done', text: t('chat.mcpSignIn.sent') };
    const signIn = props.onSignIn;
    if (!signIn) return { kind: 'note', text: t('chat.mcpSignIn.unavailable', { name: name() }) };
    if (props.signedIn) {
      const proceed = (): void => void setSent(props.onContinue(t('chat.mcpSignIn.message', { name: name() })));
      return { kind: 'note', text: t('chat.mcpSignIn.signedIn'), action: { label: t('common.continue'), onClick: proceed } };
    }
    const begin = (): void => {
      const { activeElement } = document;
      signIn(activeElement instanceof HTMLElement && activeElement !== document.body ? activeElement : null);
    };
    return { kind: 'note', text: t('chat.mcpSignIn.waiting'), action: { label: t('chat.mcpSignIn.signIn'), onClick: begin } };
  };
  return (
    <ChatActionCard icon={<KeyRoundIcon />} eyebrow={t('chat.marker.label.mcpSignIn')} title={name()} status={status()}>
      <p class="chat-action-card-address">{shownAddress(props.config.url ?? '')}</p>
    </ChatActionCard>
  );
};
