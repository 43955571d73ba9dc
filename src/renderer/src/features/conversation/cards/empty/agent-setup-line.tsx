/*
 * Folds the setup message into one summary line, which names the role if the text states one, and
 * keeps the whole text underneath.
 */
import { ChevronRightIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import './empty-chat.css';

/**
 * Matches on any line, in any case: 'Your role: Accountant' and 'role: Accountant' both give
 * 'Accountant'.
 */
const ROLE = /^\s*(?:your\s+)?role\s*:\s*(.+)$/im;

/** The first message of a new agent: the application wrote it, not the person. */
export const AgentSetupLine = (props: { text: string; messageId?: string | undefined }) => {
  const { t } = useText();
  const title = (): string => {
    const role = ROLE.exec(props.text)?.[1]?.trim();
    return role ? t('chat.agentSetup.createdWithRole', { role }) : t('chat.agentSetup.created');
  };
  return (
    <details class="agent-setup-line" data-chat-search-message={props.messageId}>
      <summary>
        {title()}
        <ChevronRightIcon size="xs" />
      </summary>
      <p>{props.text}</p>
    </details>
  );
};
