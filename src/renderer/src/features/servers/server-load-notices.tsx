import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { PartNotice } from '../../part-notice.tsx';
import { useServers } from './servers-context.tsx';

/** On the sheet of a server that does not answer. This computer can always be reached, so there it is the data that fails. */
export const ServerUnreachableNotice = (props: { onRetry: () => void }) => {
  const { t } = useText();
  const { activeServer } = useServers();
  return (
    <PartNotice
      centered
      text={t(activeServer()?.kind === 'remote' ? 'server.connection.failedTitle' : 'server.connection.localFailedTitle')}
      action={t('server.connection.retry')}
      onAction={() => props.onRetry()}
    />
  );
};

/** The window knows no server at all: the first list did not come. */
export const ServersLoadNotice = () => {
  const { serversLoadFailed, refreshServers } = useServers();
  return (
    <Show when={serversLoadFailed()}>
      <ServerUnreachableNotice onRetry={() => refreshServers().catch(() => {})} />
    </Show>
  );
};

/** The workspace is there, but some of its panels are not. */
export const ServerPanelLoadNotice = (props: { busy: boolean; onRetry: () => void }) => {
  const { t } = useText();
  return (
    <PartNotice
      text={t('server.connection.panelsFailed')}
      action={t('server.connection.retry')}
      busy={props.busy}
      onAction={() => props.onRetry()}
    />
  );
};
