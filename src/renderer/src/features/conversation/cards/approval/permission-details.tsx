/*
 * Lists what an approval would permit: network access first, then the paths to read, then the
 * paths to write, each path passed through unturned before it is shown. With null permissions the
 * list element still stands, but has no entries.
 */
import type { ApprovalPermissions } from '@tevu/contracts/ipc-approvals';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import { unturned } from './approval-reason.ts';

export const PermissionDetails = (props: { permissions: ApprovalPermissions | null }) => {
  const { t } = useText();
  return (
    <ul class="approval-permissions" aria-label={t('prompt.approval.permissions')}>
      <Show when={props.permissions?.network}>
        <li>{t('prompt.approval.network')}</li>
      </Show>
      <For each={props.permissions?.fileSystem.read}>
        {(path) => <li>{t('prompt.approval.read', { path: unturned(path) })}</li>}
      </For>
      <For each={props.permissions?.fileSystem.write}>
        {(path) => <li>{t('prompt.approval.write', { path: unturned(path) })}</li>}
      </For>
    </ul>
  );
};
