import { Button } from '@tevu/ui/button.tsx';
import { actionToast, toast } from '@tevu/ui/toast.tsx';
import { Toaster } from '@tevu/ui/toaster.tsx';
import { onCleanup, onMount } from 'solid-js';
import { long, Row, Specimen } from './frame/specimen.tsx';

const lasting = { duration: Number.POSITIVE_INFINITY };

const showAll = () => {
  toast.success('Otto is ready', { ...lasting, position: 'bottom-left' });
  toast('Faye deleted the page', {
    ...lasting,
    position: 'bottom-left',
    description: 'You can still get it back.',
    action: { label: 'Undo' },
    cancel: { label: 'Later' },
  });
  toast.loading('Copying 12 files…');
  actionToast.error('The agent was not saved', {
    ...lasting,
    error: Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' }),
    fallback: 'Try again.',
  });
};

export default () => {
  onMount(showAll);
  onCleanup(() => toast.dismiss());
  return (
    <Specimen title="Toasts" wide>
      <Row>
        <Button variant="secondary" onClick={() => toast.success('Copied')}>
          Success
        </Button>
        <Button variant="secondary" onClick={() => toast.warning(long.german, { description: long.russian })}>
          Warning
        </Button>
        <Button
          variant="secondary"
          onClick={() =>
            toast.promise(new Promise((resolve) => setTimeout(resolve, 1500)), {
              loading: 'Sending…',
              success: 'Sent',
              error: 'Not sent',
            })
          }
        >
          Work
        </Button>
        <Button variant="secondary" onClick={() => toast.dismiss()}>
          Close all
        </Button>
      </Row>
      <Toaster />
    </Specimen>
  );
};
