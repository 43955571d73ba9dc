import { Toaster } from '@tevu/ui/toaster.tsx';
import { AppAccessGate } from './app-access-gate.tsx';
import { AppProviders, type WindowProps } from './app-providers.tsx';
import { EditMenu } from './features/window/edit-menu.tsx';
import { listenForQuitKey } from './features/window/quit-key.ts';
import { ZoneBoundary } from './zone-boundary.tsx';

/** The page of the main window and of every chat window. */
export const App = (props: WindowProps) => {
  listenForQuitKey();
  return (
    <AppProviders {...props}>
      <ZoneBoundary zone="window" centered onReload={() => location.reload()}>
        <AppAccessGate />
      </ZoneBoundary>
      <EditMenu />
      <Toaster />
    </AppProviders>
  );
};
