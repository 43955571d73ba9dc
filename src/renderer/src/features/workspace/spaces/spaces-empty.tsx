/*
 * Fills the sheet with a short explanation and the ways out of having no open space. Both buttons
 * only set the shared space dialog from the spaces context, so whoever reads that state has to
 * show the dialog. Creating is offered only to those who may manage spaces, while the archive can
 * be opened by everyone.
 */
import { Button } from '@tevu/ui/button.tsx';
import { ArchiveIcon, PlusIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useSpaces } from '../spaces-context.tsx';
import './spaces-empty.css';

/** The sheet while every space of the server is in the archive. */
export const SpacesEmpty = (props: { readonly canManage: boolean }) => {
  const { t } = useText();
  const { setSpaceDialog } = useSpaces();
  return (
    <section class="spaces-empty" aria-labelledby="spaces-empty-title">
      <h2 id="spaces-empty-title">{t('space.empty.title')}</h2>
      <p>{t('space.empty.body')}</p>
      <div class="spaces-empty-actions">
        <Show when={props.canManage}>
          <Button onClick={() => setSpaceDialog({ kind: 'create' })}>
            <PlusIcon />
            {t('space.create.action')}
          </Button>
        </Show>
        <Button variant="secondary" onClick={() => setSpaceDialog({ kind: 'archived' })}>
          <ArchiveIcon />
          {t('space.empty.openArchive')}
        </Button>
      </div>
    </section>
  );
};
