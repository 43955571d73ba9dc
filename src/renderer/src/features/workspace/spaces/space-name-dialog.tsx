/*
 * Runs the form that names a space, for both creating and renaming. A submit normalizes the text,
 * hands it to the caller and closes the dialog only when that promise resolves; a rejection keeps
 * the dialog open with the typed text and shows an alert. The last failure is also memory for the
 * next try: a rename that ended in a conflict is sent with force when it is submitted again
 * unchanged.
 */
import { Alert, AlertContent, AlertDescription, AlertTitle } from '@tevu/ui/alert.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { SpaceError } from './host-spaces.ts';
import { normalizeSpaceName, spaceNameLength } from './space-name.ts';

interface SpaceNameDialogProps {
  readonly mode: 'create' | 'rename';
  /** The name that the space has now, whoever gave it. */
  readonly currentName?: string | undefined;
  /** The most open spaces that the server takes. */
  readonly limit: number;
  /**
   * Only shows a warning while creating; the submit button stays usable.
   */
  readonly limitReached: boolean;
  /** `force`: the person has seen that somebody else renamed the space meanwhile. */
  readonly onSubmit: (name: string, options: { readonly force: boolean }) => Promise<void>;
  readonly onClose: () => void;
}

/** Asks for the name of a new space, or for another one. */
export const SpaceNameDialog = (props: SpaceNameDialogProps) => {
  const { t } = useText();
  // Takes the current name once, so a later change of the prop does not overwrite what the person
  // is typing.
  const [name, setName] = createSignal(props.currentName ?? '');
  // Set by a submit or by leaving a field that has text in it. Leaving a blank field resets it, so
  // passing through shows no error, while a field with only spaces does show one.
  const [isTouched, setTouched] = createSignal(false);
  const [isBusy, setBusy] = createSignal(false);
  const [failure, setFailure] = createSignal<SpaceError | null>(null);
  // A conflict counts for a rename only; when creating, the same failure gets the general text.
  const hasConflict = (): boolean => props.mode === 'rename' && failure()?.failure === 'conflict';

  const submit = async (event: Event): Promise<void> => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    setTouched(true);
    const normalized = normalizeSpaceName(name());
    // Stops a second submit while one is running, and a name that is empty once normalized.
    if (isBusy() || !normalized) return;
    // Must be read before the failure is cleared below; afterwards hasConflict would answer false
    // and the repeat would meet the same conflict.
    const force = hasConflict();
    setBusy(true);
    setFailure(null);
    try {
      await props.onSubmit(normalized, { force });
      props.onClose();
    } catch (reason) {
      // Any other thrown value becomes a SpaceError, so the alert can rely on its failure field.
      setFailure(reason instanceof SpaceError ? reason : new SpaceError('failed'));
    } finally {
      setBusy(false);
    }
  };

  const failureText = (reason: SpaceError): { readonly title: string; readonly body: string | null } => {
    if (hasConflict()) {
      // Prefers the name that came with the error, since the one in the props may be older.
      const newest = reason.latestName ?? props.currentName ?? '';
      return { title: t('space.rename.conflict.title'), body: t('space.rename.conflict.body', { name: newest }) };
    }
    if (props.mode === 'rename') return { title: t('space.rename.failed'), body: null };
    // Only these two failures have a text of their own; any other one falls back to the general
    // body below.
    const bodies: Readonly<Record<string, string>> = {
      limit: t('space.create.limit', { max: props.limit }),
      offline: t('space.offline.mutations'),
    };
    return { title: t('space.create.failed.title'), body: bodies[reason.failure] ?? t('space.create.failed.body') };
  };

  return (
    <Dialog open onOpenChange={(open) => open || props.onClose()}>
      <Dialog.Content as="form" size="sm" onSubmit={submit}>
        <Dialog.Title>{t(props.mode === 'create' ? 'space.create.title' : 'space.rename.title')}</Dialog.Title>
        <Field
          class="space-dialog-part"
          label={t('space.name.label')}
          error={isTouched() && !normalizeSpaceName(name()) && t('space.name.empty')}
        >
          <Input
            value={name()}
            onValueChange={(text) => {
              setName(text);
              // Typing also forgets a conflict, so a name edited after one is sent without force.
              setFailure(null);
            }}
            onBlur={() => setTouched(name() !== '')}
            maxLength={spaceNameLength}
            autocomplete="off"
            spellcheck={false}
            selectOnMount
          />
        </Field>
        <Show when={props.mode === 'create' && props.limitReached && !failure()}>
          <Alert tone="warning" report={false} class="space-dialog-part">
            <AlertDescription>{t('space.create.limit', { max: props.limit })}</AlertDescription>
          </Alert>
        </Show>
        <Show when={failure()}>
          {(reason) => (
            <Alert tone={hasConflict() ? 'warning' : 'danger'} role="alert" class="space-dialog-part">
              <AlertContent>
                <AlertTitle>{failureText(reason()).title}</AlertTitle>
                <Show when={failureText(reason()).body}>{(body) => <AlertDescription>{body()}</AlertDescription>}</Show>
              </AlertContent>
            </Alert>
          )}
        </Show>
        <Dialog.Actions>
          <Button variant="secondary" data-sound-close="" onClick={() => props.onClose()}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" loading={isBusy()}>
            {t(props.mode === 'create' ? 'space.create.submit' : 'space.rename.submit')}
          </Button>
        </Dialog.Actions>
      </Dialog.Content>
    </Dialog>
  );
};
