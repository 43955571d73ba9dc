import { Show } from 'solid-js';
import { ZoneBoundary } from '../../../zone-boundary.tsx';
import { useWindowPage } from '../window-page-context.tsx';
import { windowPages } from './window-pages.ts';

/** The page that the window shows. The others are not there, and keep what they must in their contexts. */
export const WindowPageView = () => {
  const { page } = useWindowPage();
  return (
    <Show when={windowPages.find(({ id }) => id === page())} keyed>
      {(shown) => (
        <ZoneBoundary zone={shown.id} centered>
          <shown.content />
        </ZoneBoundary>
      )}
    </Show>
  );
};
