/*
 * Shows why a chat is waiting: an icon and title for the reason, the detail if there is one, and a
 * hint on what to do. The reason alone picks icon, title and hint.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { SidebarWaitIcon } from '@tevu/ui/features/agent-state/agent-indicator.tsx';
import {
  localizedWaitDetail,
  type SidebarWait,
  WAIT_TITLES,
  type WaitReason,
} from '@tevu/ui/features/agent-state/agent-state.ts';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import './wait-details.css';

/**
 * Typed over all reasons, so a new one does not compile until it has a hint.
 */
const HINTS: Readonly<Record<WaitReason, MessageKey>> = {
  question: 'sidebar.wait.questionHint',
  approval: 'sidebar.wait.approvalHint',
  takeover: 'sidebar.wait.takeoverHint',
};

/** What a chat needs the person for, and what to do about it. */
export const WaitDetails = (props: { readonly wait: SidebarWait; readonly name?: string | undefined }) => {
  const { t, sourceText } = useText();
  // Without a name the title stands alone, with no separator before it.
  return (
    <span class="sidebar-wait">
      <strong>
        <SidebarWaitIcon reason={props.wait.reason} />
        {[props.name, t(WAIT_TITLES[props.wait.reason])].filter(Boolean).join(' · ')}
      </strong>
      <Show when={props.wait.detail}>{(detail) => <span>{localizedWaitDetail(detail(), sourceText)}</span>}</Show>
      <small>{t(HINTS[props.wait.reason])}</small>
    </span>
  );
};
