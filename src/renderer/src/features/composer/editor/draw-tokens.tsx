/*
 * Renders tokens and the spinner for coming files as Solid components inside plain spans. Each
 * span has a root of its own, whose dispose function waits in a map until the span has left the
 * field or the owner is cleaned up.
 */
import type { InlineMarker } from '@tevu/contracts/message-markers';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type Accessor, createRoot, getOwner, type JSX, onCleanup } from 'solid-js';
import { insert } from 'solid-js/web';
import type { Mentionable } from '../picker/mention-options.ts';
import { DraftToken } from './draft-token.tsx';

/** Tokens are components that live for as long as their element stands in the field. */
export const createTokenDrawing = (offered: Accessor<Mentionable>) => {
  const { t } = useText();
  // Taken during setup: drawing can happen later, outside any owner, and the components would then
  // find no contexts.
  const owner = getOwner();
  const ends = new Map<HTMLElement, () => void>();
  const drop = (isGone: (element: HTMLElement) => boolean): void => {
    for (const [element, end] of ends) {
      if (!isGone(element)) continue;
      end();
      // A `Map` allows its current entry to be deleted while it is walked.
      ends.delete(element);
    }
  };
  // Solid does not dispose a root together with its owner, so those still left are ended here.
  onCleanup(() => drop(() => true));

  const drawAs = (className: string, content: () => JSX.Element): HTMLElement => {
    const element = document.createElement('span');
    element.className = className;
    createRoot((end) => {
      ends.set(element, end);
      insert(element, content());
    }, owner);
    return element;
  };

  return {
    draw: (marker: InlineMarker): HTMLElement =>
      drawAs('composer-token', () => <DraftToken marker={marker} offered={offered()} />),
    /** Stands where pasted files will be. */
    drawComing: (): HTMLElement =>
      drawAs('composer-coming', () => <Spinner size="sm" label={t('composer.attachment.importing')} />),
    /** Call it after the text has changed. */
    dropRemoved: (field: HTMLElement): void => drop((element) => !field.contains(element)),
  };
};
