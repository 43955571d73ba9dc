import type { InlineMarker } from '@tevu/contracts/message-markers';
import { type Accessor, createRoot, getOwner, onCleanup } from 'solid-js';
import { insert } from 'solid-js/web';
import type { Mentionable } from '../picker/mention-options.ts';
import { DraftToken } from './draft-token.tsx';

/** Tokens are components that live for as long as their element stands in the field. */
export const createTokenDrawing = (offered: Accessor<Mentionable>) => {
  const owner = getOwner();
  const ends = new Map<HTMLElement, () => void>();
  const drop = (isGone: (element: HTMLElement) => boolean): void => {
    for (const [element, end] of ends) {
      if (!isGone(element)) continue;
      end();
      ends.delete(element);
    }
  };
  onCleanup(() => drop(() => true));

  return {
    draw: (marker: InlineMarker): HTMLElement => {
      const element = document.createElement('span');
      element.className = 'composer-token';
      createRoot((end) => {
        ends.set(element, end);
        insert(element, <DraftToken marker={marker} offered={offered()} />);
      }, owner);
      return element;
    },
    /** Call it after the text has changed. */
    dropRemoved: (field: HTMLElement): void => drop((element) => !field.contains(element)),
  };
};
