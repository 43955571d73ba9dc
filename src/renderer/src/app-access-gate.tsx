import { Show } from 'solid-js';
import { useSetup } from './features/onboarding/setup-context.tsx';
import { SetupReadNotice } from './features/onboarding/setup-read-notice.tsx';
import { usePlatform } from './features/window/platform-context.tsx';
import { WorkspaceShell } from './features/workspace/workspace-shell.tsx';

/**
 * The one place that decides what the window shows first. Nobody has to sign in or to answer questions before the workspace: a
 * new one begins with the making of an agent.
 */
export const AppAccessGate = () => {
  const { chatWindow } = usePlatform();
  const { setupReadFailure } = useSetup();
  return (
    <Show when={chatWindow === null && setupReadFailure()} fallback={<WorkspaceShell />}>
      <SetupReadNotice />
    </Show>
  );
};
