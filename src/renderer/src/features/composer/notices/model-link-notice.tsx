/*
 * Shows why the link to an agent's model is interrupted or has failed, and offers the ways out
 * that this notice has words for. The link state supplies the reason, the phase and the possible
 * actions; a click hands the chosen action to the caller and shows it as running until that
 * settles.
 */
import type { LinkAction, LinkState } from '@tevu/contracts/link-state';
import { reasonCopy } from '@tevu/i18n/link-failure-copy';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Button } from '@tevu/ui/button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, For } from 'solid-js';
import { ComposerNotice } from './composer-notice.tsx';

export type ModelLinkFailure = Extract<LinkState, { reason: unknown }>;

/**
 * The keys decide which link actions get a button, the values what it says. An action without an
 * entry here is left out.
 */
const OFFERED = {
  retry: 'error.kind.link.actionRetry',
  'sign-in': 'composer.connectProvider',
  'change-model': 'composer.chooseOtherModel',
} as const satisfies Partial<Record<LinkAction, MessageKey>>;
export type LinkWayOut = keyof typeof OFFERED;
const isOffered = (action: LinkAction): action is LinkWayOut => action in OFFERED;

interface ModelLinkNoticeProps {
  readonly link: ModelLinkFailure;
  /** The provider runs elsewhere: nobody here can start it again. */
  readonly isRemote?: boolean;
  readonly onAct: (action: LinkWayOut) => unknown;
}

/** The agent's model cannot be reached. */
export const ModelLinkNotice = (props: ModelLinkNoticeProps) => {
  const { t } = useText();
  const [running, setRunning] = createSignal<LinkWayOut | null>(null);
  // Not every link state has a countdown; null stands for none.
  const seconds = () => ('nextInSec' in props.link ? props.link.nextInSec : null);
  const copy = () =>
    reasonCopy(t, props.link.reason, props.link.subject, {
      seconds: seconds(),
      failedLayer: props.link.phase === 'failed' ? 'model' : undefined,
    });
  // Buttons appear only once the link has failed. With the actions retry and sign-in, a remote
  // provider leaves just sign-in.
  const actions = (): LinkWayOut[] =>
    props.link.phase === 'failed'
      ? props.link.actions.filter(isOffered).filter((action) => !(props.isRemote && action === 'retry'))
      : [];
  const act = async (action: LinkWayOut): Promise<void> => {
    setRunning(action);
    try {
      // Awaiting inside the try catches a direct throw as well as a rejected promise, whatever the
      // caller returns.
      await props.onAct(action);
    } catch (error) {
      toast.error(t('error.kind.link.controlFailed'), { error });
    }
    // Reached after a failure too, since the catch does not throw again; otherwise the button
    // would go on loading.
    setRunning(null);
  };
  return (
    <ComposerNotice
      tone={props.link.phase === 'failed' ? 'danger' : 'warning'}
      title={copy().title}
      body={copy().detail}
      reference={props.link.reference}
      action={
        <For each={actions()}>
          {(action) => (
            <Button variant="secondary" size="sm" loading={running() === action} onClick={() => void act(action)}>
              {t(OFFERED[action])}
            </Button>
          )}
        </For>
      }
    />
  );
};
