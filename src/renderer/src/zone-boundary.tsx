import { unknownFailure, useFailureObserver } from '@tevu/ui/failure-report.ts';
import { useText } from '@tevu/ui/text.tsx';
import { ErrorBoundary, type ParentProps } from 'solid-js';
import { PartNotice } from './part-notice.tsx';

interface ZoneBoundaryProps extends ParentProps {
  /** The part of the window, such as "sidebar". */
  readonly zone: string;
  readonly centered?: boolean;
  /** Without it the part is drawn again. */
  readonly onReload?: () => void;
}

/** A part of the window that cannot be drawn says so in its place, and the others go on. */
export const ZoneBoundary = (props: ZoneBoundaryProps) => {
  const { t } = useText();
  const observe = useFailureObserver();
  return (
    <ErrorBoundary
      fallback={(error, reset) => {
        console.error(`[tevu] The ${props.zone} zone stopped drawing.`, error);
        observe({ ...unknownFailure, severity: 'error', presentation: 'banner' });
        return (
          <PartNotice
            zone={props.zone}
            centered={props.centered}
            text={t('app.zone.failed')}
            action={t('app.zone.reload')}
            onAction={() => (props.onReload ?? reset)()}
          />
        );
      }}
    >
      {props.children}
    </ErrorBoundary>
  );
};
