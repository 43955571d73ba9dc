/*
 * Explains one delegation to the person: what it is waiting for or how it ended, who receives it,
 * its text and its attachments. delegationOutcome maps a status to an icon and a label and gives
 * null while the delegation is open, so callers can also use it to tell open from ended.
 * DelegationDetails picks a single sentence by status and hands the message to WholeText, whose
 * report about hidden text goes straight on to the parent.
 */
import type { DelegationBudgetApproval } from '@tevu/contracts/ipc-approvals';
import { CheckIcon, CircleExclamationPointIcon, XIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type Component, Show } from 'solid-js';
import { WholeText, type WholeTextProps } from './whole-text.tsx';

type Status = DelegationBudgetApproval['status'];

/** How it ended; null while it has not. */
export const delegationOutcome = (status: Status | undefined) => {
  // A missing status counts as open, so callers may pass delegation?.status unchecked. After this
  // line TypeScript has narrowed status to the ended ones, and the record below must cover exactly
  // those.
  if (status === undefined || status === 'pending' || status === 'committing') return null;
  const outcomes: Record<
    typeof status,
    { icon: Component; label: 'prompt.delegation.sent' | 'prompt.delegation.cancelled' | 'chat.delegation.status.notSent' }
  > = {
    sent: { icon: CheckIcon, label: 'prompt.delegation.sent' },
    cancelled: { icon: XIcon, label: 'prompt.delegation.cancelled' },
    failed: { icon: CircleExclamationPointIcon, label: 'chat.delegation.status.notSent' },
    declined: { icon: XIcon, label: 'chat.delegation.status.notSent' },
  };
  return outcomes[status];
};

interface DelegationDetailsProps extends Pick<WholeTextProps, 'onHiddenChange'> {
  readonly delegation: DelegationBudgetApproval;
  readonly agentName?: string | undefined;
}

/** What an agent would send to whom, beyond what it may send by itself. */
export const DelegationDetails = (props: DelegationDetailsProps) => {
  const { t, format } = useText();
  const names = (): string => props.delegation.recipients.map(({ name }) => name).join(', ');
  // The order of the checks matters: unasked recipients are only mentioned while the delegation is
  // open. With three recipients and one of their ids in unasked, the sentence names that one with
  // count 1; with unasked empty, it gives automaticUsed as the limit and count 3.
  const line = (): string => {
    const { status, failureReason, failureName = '', automaticUsed, recipients, unasked = [] } = props.delegation;
    const sender = props.agentName ?? '';
    if (status === 'sent') return t('prompt.delegation.sentTo', { names: names() });
    if (status === 'declined') return t('prompt.delegation.declined');
    if (status === 'cancelled') return t('prompt.delegation.cancelledLine');
    if (status !== 'failed' && unasked.length > 0) {
      const free = recipients.filter(({ agentId }) => unasked.includes(agentId)).map(({ name }) => name);
      return t('prompt.delegation.unasked', { sender, names: format.list(free), count: free.length });
    }
    if (status !== 'failed') return t('prompt.delegation.reason', { limit: automaticUsed, count: recipients.length });
    // Only a failed delegation gets here. Any reason but 'file', a missing one included, reads as
    // a failed recipient.
    return failureReason === 'file'
      ? t('prompt.delegation.failed.file', { file: failureName, sender })
      : t('prompt.delegation.failed.recipient', { name: failureName, sender });
  };
  return (
    <>
      <p class="approval-reason">{line()}</p>
      <div class="approval-block">
        <div class="approval-block-head">{t('prompt.delegation.to', { names: names() })}</div>
        <WholeText text={props.delegation.text} onHiddenChange={props.onHiddenChange} />
        <Show when={props.delegation.attachments.length > 0}>
          <div class="approval-block-head">
            {t('prompt.approval.files')}: {format.list(props.delegation.attachments.map(({ name }) => name))}
          </div>
        </Show>
      </div>
    </>
  );
};
