import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { ErrorBoundary, For, Show } from 'solid-js';
import { usePlatform } from '../../window/platform-context.tsx';
import { type Surface, surfaces } from './surfaces.ts';

const Overlay = (props: { surface: Surface }) => {
  const { t } = useText();
  const isOpen = props.surface.useOpen();
  const report = (error: unknown): null => {
    console.error(`[tevu] The surface ${props.surface.id} stopped drawing.`, error);
    toast.error(t('app.zone.failed'), { error });
    return null;
  };
  return (
    <Show when={isOpen()}>
      {/* Inside: the next opening draws it anew. */}
      <ErrorBoundary fallback={report}>
        <props.surface.content />
      </ErrorBoundary>
    </Show>
  );
};

/** Everything that the workspace raises over itself. */
export const WorkspaceOverlays = () => {
  const { chatWindow } = usePlatform();
  return (
    <For each={surfaces.filter(({ isForMainWindow }) => !isForMainWindow || chatWindow === null)}>
      {(surface) => <Overlay surface={surface} />}
    </For>
  );
};
