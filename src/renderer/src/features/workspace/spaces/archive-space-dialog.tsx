/*
 * Asks for confirmation before a space is archived, once the host has told what that would stop.
 * The read on mount decides the rest: with no answer yet the dialog is pending, after a failed
 * read the confirm button reads again, and with a known impact it archives. A refusal because of
 * running tasks leads back to the read instead of to an error text.
 */
import type { ArchiveImpact, ProjectSpaceFailure } from '@tevu/contracts/project-spaces';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, onMount, Show } from 'solid-js';
import { createScopeGuard } from '../../../scope-guard.ts';
import { type HostSpaces, SpaceError } from './host-spaces.ts';
import type { SpaceItem } from './space-dots.ts';

interface ArchiveSpaceDialogProps {
  readonly controller: HostSpaces;
  readonly space: SpaceItem;
  readonly onClose: () => void;
}

const FAILURES: Partial<Record<ProjectSpaceFailure, MessageKey>> = {
  blocked: 'space.archive.blocked',
  offline: 'space.offline.mutations',
};

/** Says what stops before a space goes into the archive. Made anew for every space that is asked about. */
export const ArchiveSpaceDialog = (props: ArchiveSpaceDialogProps) => {
  const { t } = useText();
  const isOpen = createScopeGuard();
  // Null only until the first read ends. A repeated read leaves the former answer on the screen
  // until the new one replaces it.
  const [impact, setImpact] = createSignal<ArchiveImpact | 'failed' | null>(null);
  const [failure, setFailure] = createSignal<MessageKey | null>(null);
  const known = (): ArchiveImpact | null => {
    const answer = impact();
    return answer === 'failed' ? null : answer;
  };

  const readImpact = async (): Promise<void> => {
    const answer = await props.controller.archiveImpact(props.space.id).catch(() => 'failed' as const);
    if (isOpen()) setImpact(answer);
  };
  onMount(readImpact);

  const archive = async (): Promise<void> => {
    const shown = known();
    // After a failed read, confirming only asks again. Archiving takes another confirmation, made
    // with the impact in view.
    if (!shown) return readImpact();
    setFailure(null);
    try {
      // Tasks may be stopped only if the person was shown some: a count of 0 sends false, a count
      // of 3 sends true.
      await props.controller.archive(props.space.id, { stopTasks: shown.runningTasks > 0 });
      props.onClose();
    } catch (reason) {
      const name = reason instanceof SpaceError ? reason.failure : 'failed';
      // Something has begun to run since it was counted: the person decides anew.
      if (name === 'running_tasks') await readImpact();
      else setFailure(FAILURES[name] ?? 'space.archive.failed');
    }
  };

  // A count of 0 is falsy, so it keeps the plain button label and leaves its line out.
  return (
    <ConfirmDialog
      open
      title={t('space.archive.title', { name: props.space.name })}
      description={t('space.archive.description')}
      error={failure() && t(failure()!)}
      confirmLabel={t(known()?.runningTasks ? 'space.archive.stopAction' : 'space.archive.action')}
      pending={impact() === null}
      dismissWhilePending
      onCancel={() => props.onClose()}
      onConfirm={archive}
    >
      <Show when={impact() !== null} fallback={<Spinner />}>
        <Show when={known()} fallback={<p>{t('space.archive.impactFailed')}</p>}>
          {(shown) => (
            <>
              <Show when={shown().runningTasks}>{(count) => <p>{t('space.archive.tasks', { count: count() })}</p>}</Show>
              <Show when={shown().activeRoutines}>{(count) => <p>{t('space.archive.routines', { count: count() })}</p>}</Show>
            </>
          )}
        </Show>
      </Show>
    </ConfirmDialog>
  );
};
