/** In pixels. */
const PICKER_WIDTH = 344;
const WINDOW_MARGIN = 24;
/** With less above what stands over the field, the panel covers that. It never covers the field. */
const LEAST_ROOM = 320;

type Box = Pick<DOMRect, 'left' | 'right' | 'top'>;

/** Where the panel of the composer's model stands: its bottom left corner, above all of the composer and not wider than it. */
export const composerPickerPlace = (chip: Box, composer: Box, field: Box, windowWidth: number): { x: number; y: number } => {
  const width = Math.min(PICKER_WIDTH, windowWidth - WINDOW_MARGIN);
  return {
    x: Math.max(composer.left, Math.min(chip.left, composer.right - width)),
    y: Math.min(field.top, Math.max(composer.top, LEAST_ROOM)),
  };
};
