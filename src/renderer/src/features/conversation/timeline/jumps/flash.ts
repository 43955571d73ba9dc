/** Marks a row for a moment, so that the reader sees where he came to. The styles of the timeline draw it. */
export const flash = (row: HTMLElement): void => {
  delete row.dataset.replyFlash;
  // Read, so that it begins anew.
  void row.offsetWidth;
  row.dataset.replyFlash = '';
  const end = ({ target }: AnimationEvent): void => {
    if (target !== row) return;
    row.removeEventListener('animationend', end);
    delete row.dataset.replyFlash;
  };
  row.addEventListener('animationend', end);
};
