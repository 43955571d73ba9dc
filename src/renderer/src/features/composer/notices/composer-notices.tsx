import type { ProviderRef } from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { providerDisplayName } from '@tevu/ui/provider-names.ts';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, type JSX, Show } from 'solid-js';
import { ComposerNotice } from './composer-notice.tsx';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

interface ErrorBannerProps {
  /** A change of the model mends it. */
  readonly isWarning?: boolean;
  /** The first line says what happened, the others explain it. */
  readonly message: string;
  readonly reference?: string | null;
  /** What the agent ran on as it failed. */
  readonly run?: { readonly provider: ProviderRef; readonly model?: string | undefined } | null;
  readonly action?: JSX.Element;
  readonly onDismiss: () => void;
}

/** What went wrong in this chat. It stands until somebody closes it or sends a message. */
export const ComposerErrorBanner = (props: ErrorBannerProps) => {
  const { t } = useText();
  const lines = () => props.message.split('\n');
  const run = () => props.run && [providerDisplayName(props.run.provider), props.run.model].filter(Boolean).join(' · ');
  return (
    <ComposerNotice
      tone={props.isWarning ? 'warning' : 'danger'}
      title={props.isWarning ? (run() ?? undefined) : t('composer.error.failed')}
      source={props.isWarning ? undefined : (run() ?? undefined)}
      body={lines()[0]}
      details={lines().slice(1).join('\n').trim() || undefined}
      reference={props.reference}
      action={props.action}
      onDismiss={() => props.onDismiss()}
    />
  );
};

interface UsageLimitNoticeProps {
  readonly provider: ProviderRef;
  /** In seconds. */
  readonly resetsAt: number | null;
  /** Goes on with another model. */
  readonly action?: JSX.Element;
  readonly onDismiss: () => void;
}

/** The provider's plan is spent. Closing it hides the reading only: the provider decides about the next turn. */
export const ComposerUsageLimitNotice = (props: UsageLimitNoticeProps) => {
  const { t, format } = useText();
  const provider = () => providerDisplayName(props.provider);
  const reset = (): string | null => {
    const at = (props.resetsAt ?? 0) * 1000;
    if (at - Date.now() < MINUTE_MS) return null;
    const isSoon = at - Date.now() < DAY_MS;
    return format.date(new Date(at), isSoon ? { timeStyle: 'short' } : { month: 'short', day: 'numeric', hour: 'numeric' });
  };
  return (
    <ComposerNotice
      tone="danger"
      title={t('composer.usageLimit.title')}
      body={
        reset()
          ? t('composer.usageLimit.resets', { provider: provider(), reset: reset()! })
          : t('composer.usageLimit.selectModel', { provider: provider() })
      }
      action={props.action}
      onDismiss={() => props.onDismiss()}
    />
  );
};

interface UpdateNoticeProps {
  readonly provider: ProviderRef;
  /** Absent where the program cannot be updated from here. */
  readonly onUpdate?: ((provider: ProviderRef) => Promise<unknown>) | undefined;
}

/** The agent's program is too old to work with. */
export const ComposerUpdateNotice = (props: UpdateNoticeProps) => {
  const { t } = useText();
  const [isUpdating, setUpdating] = createSignal(false);
  const provider = () => providerDisplayName(props.provider);
  const update = async (start: NonNullable<UpdateNoticeProps['onUpdate']>): Promise<void> => {
    setUpdating(true);
    await start(props.provider).catch(() => {});
    setUpdating(false);
  };
  return (
    <ComposerNotice
      body={t(props.onUpdate ? 'composer.update.body' : 'composer.update.manual', { provider: provider() })}
      action={
        <Show when={props.onUpdate}>
          {(start) => (
            <Button
              variant="secondary"
              size="sm"
              loading={isUpdating()}
              loadingLabel={t('composer.update.pending')}
              onClick={() => void update(start())}
            >
              {t('composer.update.action')}
            </Button>
          )}
        </Show>
      }
    />
  );
};

interface QueueEditNoticeProps {
  /** It has started, or was changed elsewhere: what stands here can only become a new message. */
  readonly isLost: boolean;
  readonly isBusy: boolean;
  readonly onCancel: () => void;
}

/** A message that waits in the agent's queue stands in the composer. */
export const QueueEditNotice = (props: QueueEditNoticeProps) => {
  const { t } = useText();
  return (
    <ComposerNotice
      tone={props.isLost ? 'warning' : undefined}
      body={t(props.isLost ? 'composer.queueEdit.lost' : 'composer.queueEdit.body')}
      action={
        <Button variant="ghost" size="sm" disabled={props.isBusy} onClick={() => props.onCancel()}>
          {t(props.isLost ? 'composer.queueEdit.discard' : 'composer.queueEdit.cancel')}
        </Button>
      }
    />
  );
};

interface ProviderNoticeProps {
  /** What is missing, in the host's own words. */
  readonly message: string;
  readonly onConnect: () => void;
}

/** The agent's program is there, but cannot work: nobody has signed in, or it did not start. */
export const ProviderNotice = (props: ProviderNoticeProps) => {
  const { t, sourceText } = useText();
  return (
    <ComposerNotice
      tone="warning"
      body={sourceText(props.message)}
      action={
        <Button variant="secondary" size="sm" onClick={() => props.onConnect()}>
          {t('composer.connectProvider')}
        </Button>
      }
    />
  );
};
