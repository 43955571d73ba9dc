import { FailureObserverProvider, type ShownFailureReport } from '@tevu/ui/failure-report.ts';
import { Toaster } from '@tevu/ui/toaster.tsx';
import { desktopAnalytics } from './analytics/desktop-analytics.ts';
import { AppAccessGate } from './app-access-gate.tsx';
import { AppProviders, type WindowProps } from './app-providers.tsx';
import { EditMenu } from './features/window/edit-menu.tsx';
import { LinkFallback } from './features/window/link-fallback.ts';
import { listenForQuitKey } from './features/window/quit-key.ts';
import { ZoneBoundary } from './zone-boundary.tsx';

/** Counts the failures that people see, by their codes alone. */
const reportNotification = (failure: ShownFailureReport): void => desktopAnalytics.track('failure_shown', { ...failure });

/** The page of the main window and of every chat window. */
export const App = (props: WindowProps) => {
  listenForQuitKey();
  return (
    <FailureObserverProvider value={reportNotification}>
      <AppProviders {...props}>
        <ZoneBoundary zone="window" centered onReload={() => location.reload()}>
          <AppAccessGate />
        </ZoneBoundary>
        <EditMenu />
        <LinkFallback />
        <Toaster onToastShown={reportNotification} />
      </AppProviders>
    </FailureObserverProvider>
  );
};
