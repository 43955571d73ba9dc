import type { ApprovalKind, ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { Badge } from '@tevu/ui/badge.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { ShownPath } from '@tevu/ui/features/message-text/files/shown-path.tsx';
import { LoaderCircleIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createMemo, createSignal, type JSX, Match, Show, Switch } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { FileChanges } from '../../changes/file-changes.tsx';
import type { PendingApproval } from '../../turns.ts';
import { ChatCard } from '../chat-card.tsx';
import './approval-card.css';
import { ApprovalCommand } from './approval-command.tsx';
import { approvalReasonDuplicatesCommand, unturned } from './approval-reason.ts';
import { DelegationDetails, delegationOutcome } from './delegation-details.tsx';
import { PermissionDetails } from './permission-details.tsx';
import { StandingApprovalConfirmation, type StandingLevel } from './standing-approval-confirmation.tsx';
import { WholeText } from './whole-text.tsx';

/** Leave that covers later requests too. */
export interface AlwaysAllow {
  readonly level: StandingLevel;
  /** Answers whether the level was set. */
  readonly grant: () => Promise<boolean>;
}

export interface ApprovalCardProps {
  readonly approval: PendingApproval;
  readonly agentName?: string | undefined;
  /** Both answer whether the host took the decision. */
  readonly onApprove: () => Promise<boolean>;
  readonly onReject: () => Promise<boolean>;
  /** Fetches what the approval lacks while it is `truncated`. */
  readonly onReadWhole?: (() => Promise<boolean>) | undefined;
  readonly alwaysAllow?: AlwaysAllow | undefined;
  readonly approvalMode?: ApprovalMode | undefined;
  readonly onOpenPermissions?: (() => void) | undefined;
  /** False: the server cannot take the answer now. */
  readonly online?: boolean | undefined;
  /** For a handoff that has ended. */
  readonly onClose?: (() => void) | undefined;
  readonly ref?: ((card: HTMLElement) => void) | undefined;
}

export const APPROVAL_LEVEL_LABEL: Readonly<
  Record<ApprovalMode, `prompt.approval.level.${'ask' | 'autoEdits' | 'approveForMe'}` | 'agentSettings.approval.full'>
> = {
  ask: 'prompt.approval.level.ask',
  'auto-edits': 'prompt.approval.level.autoEdits',
  'approve-for-me': 'prompt.approval.level.approveForMe',
  full: 'agentSettings.approval.full',
};

/** What is asked, in a few words. */
export const APPROVAL_TITLE: Readonly<
  Record<ApprovalKind, 'prompt.delegation.title' | `island.approval.title.${'command' | 'fileChange' | 'permissions'}`>
> = {
  command: 'island.approval.title.command',
  'file-change': 'island.approval.title.fileChange',
  permissions: 'island.approval.title.permissions',
  'delegation-budget': 'prompt.delegation.title',
};

/** Stands in a translated sentence for what is drawn there. */
const LEVEL_MARK = '\u0001';

const LevelHint = (props: { agentName?: string | undefined; mode: ApprovalMode; onOpen?: (() => void) | undefined }) => {
  const { t } = useText();
  const sentence = (): string[] => {
    const name = props.agentName;
    const text =
      name === undefined
        ? t('prompt.approval.levelHintUnnamed', { level: LEVEL_MARK })
        : t('prompt.approval.levelHint', { level: LEVEL_MARK, name });
    return text.split(LEVEL_MARK);
  };
  return (
    <span class="chat-card-hint">
      {sentence()[0]}
      <Show when={props.onOpen} fallback={<span class="approval-level">{t(APPROVAL_LEVEL_LABEL[props.mode])}</span>}>
        {(open) => (
          <Button variant="link" size="sm" onClick={() => open()()}>
            {t(APPROVAL_LEVEL_LABEL[props.mode])}
          </Button>
        )}
      </Show>
      {sentence()[1]}
    </span>
  );
};

type Answer = 'accept' | 'decline' | 'always';

/** An agent may go on only once the person has decided. */
export const CommandApprovalCard = (props: ApprovalCardProps) => {
  const { t, sourceText, errorMessage } = useText();
  const [sending, setSending] = createSignal<Answer | null>(null);
  const [retry, setRetry] = createSignal(false);
  const [isReading, setReading] = createSignal(false);
  const [confirmingAlways, setConfirmingAlways] = createSignal(false);
  const [reasonHidden, setReasonHidden] = createSignal(false);
  const [detailsHidden, setDetailsHidden] = createSignal(false);
  let alwaysButton: HTMLElement | undefined;

  const delegation = () => props.approval.delegation;
  const outcome = createMemo(() => delegationOutcome(delegation()?.status));
  const reason = createMemo((): string | null => {
    const { reason: told, command } = props.approval;
    return told && !approvalReasonDuplicatesCommand(told, command) ? unturned(sourceText(told)) : null;
  });
  /** Nobody allows what cannot be read to its end. */
  const isUnread = (): boolean => props.approval.truncated === true || reasonHidden() || detailsHidden();
  const isBusy = (): boolean => sending() !== null || delegation()?.status === 'committing';

  const readWhole = async (): Promise<void> => {
    setReading(true);
    await props.onReadWhole?.();
    setReading(false);
  };
  if (props.approval.truncated) void readWhole();

  const submit = async (answer: 'accept' | 'decline'): Promise<void> => {
    if (isBusy() || (answer === 'accept' && isUnread())) return;
    setSending(answer);
    const isTaken = await (answer === 'accept' ? props.onApprove() : props.onReject()).catch(() => false);
    setRetry(!isTaken);
    // A taken one leaves by itself; only a handoff stays, and shows what becomes of it.
    if (!isTaken || delegation()) setSending(null);
  };
  const grant = async (): Promise<void> => {
    const offer = props.alwaysAllow;
    if (!offer || isBusy() || isUnread()) return;
    setConfirmingAlways(false);
    setSending('always');
    try {
      await offer.grant();
    } catch (failure) {
      toast.error(errorMessage(failure, t('prompt.approval.grantFailed')), { error: failure });
    }
    // The new level may not reach as far as this request.
    setSending(null);
  };

  const note = (): JSX.Element => {
    if (props.online === false) return t('prompt.delegation.offline');
    if (retry()) return t('prompt.delegation.retry');
    if (isUnread()) return t('prompt.approval.readFirst');
    const handoff = delegation();
    return handoff ? t('prompt.delegation.scope', { count: handoff.recipients.length }) : undefined;
  };

  return (
    <ChatCard ref={props.ref} class="approval-card" label={t(APPROVAL_TITLE[props.approval.kind])}>
      <div class="approval-head">
        <Badge class="approval-status" data-waits={outcome() ? undefined : ''}>
          <Show
            when={outcome()}
            fallback={
              <>
                <LoaderCircleIcon data-icon="inline-start" />
                {t('prompt.approval.badge')}
              </>
            }
          >
            {(ended) => (
              <>
                <Dynamic component={ended().icon} />
                {t(ended().label)}
              </>
            )}
          </Show>
        </Badge>
        <Show when={outcome() && props.onClose}>
          {(close) => (
            <IconButton size="icon-xs" label={t('common.close')} data-sound-close="" onClick={() => close()()}>
              <XIcon />
            </IconButton>
          )}
        </Show>
      </div>
      <Switch>
        <Match when={delegation()}>
          {(handoff) => (
            <DelegationDetails delegation={handoff()} agentName={props.agentName} onHiddenChange={setDetailsHidden} />
          )}
        </Match>
        <Match when={true}>
          <WholeText
            class="approval-reason"
            text={reason() ?? t(APPROVAL_TITLE[props.approval.kind])}
            onHiddenChange={setReasonHidden}
          />
          <Show when={props.approval.command}>
            {(command) => <ApprovalCommand command={command()} cwd={props.approval.cwd} onHiddenChange={setDetailsHidden} />}
          </Show>
          <Show when={props.approval.changes}>{(changes) => <FileChanges changes={changes()} />}</Show>
          <Show when={props.approval.kind === 'permissions'}>
            <PermissionDetails permissions={props.approval.permissions} />
          </Show>
          <Show when={props.approval.grantRoot}>
            <dl class="approval-details">
              <dt>{t('prompt.approval.files')}</dt>
              <dd>
                <ShownPath path={unturned(props.approval.grantRoot ?? '')} />
              </dd>
            </dl>
          </Show>
        </Match>
      </Switch>
      <Show when={!outcome()}>
        <div class="chat-card-actions">
          <Button
            loading={sending() === 'accept'}
            disabled={isUnread() || props.online === false || (isBusy() && sending() !== 'accept')}
            onClick={() => void submit('accept')}
          >
            {t(delegation() ? 'prompt.delegation.allowOnce' : 'prompt.approval.allow')}
          </Button>
          <Show when={!delegation() && props.alwaysAllow}>
            {(offer) => (
              <Button
                ref={(element) => (alwaysButton = element)}
                variant="secondary"
                data-sound-open=""
                loading={sending() === 'always'}
                disabled={isUnread() || (isBusy() && sending() !== 'always')}
                onClick={() => setConfirmingAlways(true)}
              >
                {t(offer().level === 'auto-edits' ? 'prompt.approval.alwaysEdits' : 'prompt.approval.alwaysAllow')}
              </Button>
            )}
          </Show>
          <Button
            variant="secondary"
            data-sound-close=""
            loading={sending() === 'decline'}
            disabled={props.online === false || (isBusy() && sending() !== 'decline')}
            onClick={() => void submit('decline')}
          >
            {t(delegation() ? 'prompt.delegation.dontSend' : 'prompt.approval.deny')}
          </Button>
          <Show
            when={note()}
            fallback={
              <Show when={!delegation() && props.approvalMode}>
                {(mode) => <LevelHint agentName={props.agentName} mode={mode()} onOpen={props.onOpenPermissions} />}
              </Show>
            }
          >
            <span class="chat-card-hint" role="status">
              {note()}
            </span>
          </Show>
          <Show when={props.approval.truncated && !isReading()}>
            <Button variant="link" size="sm" onClick={() => void readWhole()}>
              {t('common.tryAgain')}
            </Button>
          </Show>
        </div>
      </Show>
      <Show when={props.alwaysAllow}>
        {(offer) => (
          <StandingApprovalConfirmation
            open={confirmingAlways()}
            level={offer().level}
            agentName={props.agentName}
            restoreFocusTarget={alwaysButton}
            onCancel={() => setConfirmingAlways(false)}
            onConfirm={grant}
          />
        )}
      </Show>
    </ChatCard>
  );
};
