import { createSignal } from 'solid-js';

const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') === true;
const hasImage = ({ dataTransfer }: DragEvent): boolean =>
  [...(dataTransfer?.items ?? [])].some(({ kind, type }) => kind === 'file' && (type === '' || type.startsWith('image/')));

interface AvatarDropTargetOptions {
  readonly onFile: (file: File) => void;
  readonly disabled?: () => boolean;
}

/** Lets a photo be dropped on a face. Spread the handlers on the element. */
export const createAvatarDropTarget = ({ onFile, disabled }: AvatarDropTargetOptions) => {
  const [active, setActive] = createSignal(false);
  let depth = 0;
  const takes = (event: DragEvent): boolean => hasFiles(event) && disabled?.() !== true;
  const claim = (event: DragEvent): void => {
    event.preventDefault();
    event.stopPropagation();
  };
  return {
    /** A photo is over it. */
    active,
    handlers: {
      onDragEnter: (event: DragEvent): void => {
        if (!takes(event)) return;
        claim(event);
        depth += 1;
        if (hasImage(event)) setActive(true);
      },
      onDragOver: (event: DragEvent): void => {
        if (!takes(event)) return;
        claim(event);
        if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
      },
      onDragLeave: (event: DragEvent): void => {
        if (depth > 0) event.stopPropagation();
        depth = Math.max(0, depth - 1);
        if (depth === 0) setActive(false);
      },
      onDrop: (event: DragEvent): void => {
        depth = 0;
        setActive(false);
        if (!takes(event)) return;
        claim(event);
        const files = [...(event.dataTransfer?.files ?? [])];
        // One that is no photo is passed on too, so that the person hears why.
        const file = files.find(({ type }) => type.startsWith('image/')) ?? files[0];
        if (file) onFile(file);
      },
    },
  };
};
