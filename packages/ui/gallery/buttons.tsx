/*
 * Lays out buttons in their variants, sizes and states, followed by the controls built around
 * them, such as copying, stable labels and removing a picture. The lists at the top drive the
 * repeated rows, and the rest is written out by hand. Apart from one signal for the label that
 * changes, the page holds no state of its own.
 */
import { Button, type ButtonSize, type ButtonVariant } from '@tevu/ui/button.tsx';
import { CopyButton } from '@tevu/ui/copy-button.tsx';
import { PanelRightIcon, PencilIcon, PlusIcon, SearchIcon, SparklesIcon, TrashIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { ImageRemoveButton } from '@tevu/ui/image-remove-button.tsx';
import { StableLabel } from '@tevu/ui/stable-label.tsx';
import { createSignal, For } from 'solid-js';
import { long, Row, Specimen } from './frame/specimen.tsx';

/**
 * Each entry becomes a row with a plain, an icon, a loading and a disabled button. The type
 * rejects a name that is not a variant, but it does not notice one that is absent, so a new
 * variant has to be added here by hand.
 */
const variants: readonly ButtonVariant[] = [
  'default',
  'secondary',
  'outline',
  'ghost',
  'destructive',
  'destructive-ghost',
  'link',
];
/**
 * These go to `Button`, which shows an icon beside a word.
 */
const sizes: readonly ButtonSize[] = ['xs', 'sm', 'default', 'lg'];
/**
 * Kept apart from the sizes above because they go to `IconButton`, whose content is a lone icon
 * and which therefore gets its name from `label`.
 */
const iconSizes: readonly ButtonSize[] = ['icon-xs', 'icon-sm', 'icon', 'icon-lg'];

export default () => {
  // Serves only the label that keeps its width. Each click flips it, and it picks index 0, `Save`,
  // or index 1, the much longer text. The ghost button beside it makes a change of width visible,
  // since it would shift.
  const [isSaved, setSaved] = createSignal(false);
  // Loading and disabled are fixed props, so those buttons stay in their state for as long as the
  // page is open. The German and Russian samples show how a button copes with words longer than
  // the English ones.
  return (
    <>
      <Specimen title="Looks and states" wide>
        <For each={variants}>
          {(variant) => (
            <Row label={variant}>
              <Button variant={variant}>Allow</Button>
              <Button variant={variant}>
                <SparklesIcon />
                Draft the agent
              </Button>
              <Button variant={variant} loading loadingLabel="Saving…">
                Save
              </Button>
              <Button variant={variant} disabled>
                Off
              </Button>
            </Row>
          )}
        </For>
      </Specimen>
      <Specimen title="Sizes">
        <Row>
          <For each={sizes}>
            {(size) => (
              <Button variant="secondary" size={size}>
                <PencilIcon />
                Edit
              </Button>
            )}
          </For>
        </Row>
        <Row>
          <For each={iconSizes}>
            {(size) => (
              <IconButton label="Search" size={size}>
                <SearchIcon />
              </IconButton>
            )}
          </For>
        </Row>
      </Specimen>
      <Specimen title="Icon buttons">
        <Row>
          <IconButton label="Add">
            <PlusIcon />
          </IconButton>
          <IconButton label="Panel" aria-pressed="true">
            <PanelRightIcon />
          </IconButton>
          <IconButton label="Delete" variant="destructive-ghost">
            <TrashIcon />
          </IconButton>
          <IconButton label="Save" loading>
            <PlusIcon />
          </IconButton>
          <IconButton label="Off" disabled>
            <PlusIcon />
          </IconButton>
        </Row>
      </Specimen>
      <Specimen title="Copying">
        <Row>
          <CopyButton value="pnpm test" />
          <CopyButton value="pnpm test" size="sm" variant="ghost" label="Copy link" copiedLabel="Link copied" />
          <CopyButton value="pnpm test" iconOnly />
        </Row>
      </Specimen>
      <Specimen title="A label that keeps its width">
        <Row>
          <Button variant="secondary" onClick={() => setSaved(!isSaved())}>
            <StableLabel labels={['Save', 'Saved to the shared folder']} active={isSaved() ? 1 : 0} live />
          </Button>
          <Button variant="ghost">Stays in place</Button>
        </Row>
      </Specimen>
      <Specimen title="A picture that can go">
        <div
          class="tevu-removable-image"
          style={{ width: '56px', height: '56px', background: 'var(--tevu-file-blue)', 'border-radius': '12px' }}
        >
          <ImageRemoveButton label="Remove picture" />
        </div>
      </Specimen>
      <Specimen title="Long words">
        <Row>
          <Button>{long.german}</Button>
          <Button variant="secondary">{long.russian}</Button>
        </Row>
        <Button fullWidth variant="outline">
          As wide as its place
        </Button>
      </Specimen>
    </>
  );
};
