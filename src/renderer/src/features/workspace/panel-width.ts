/** The width of a panel as the person left it, in pixels. */
export const readPanelWidth = (key: string, fallback: number, min: number, max: number): number => {
  const width = Number.parseFloat(localStorage.getItem(key) ?? '');
  return Number.isFinite(width) ? Math.min(Math.max(width, min), max) : fallback;
};

export const savePanelWidth = (key: string, width: number): void => {
  try {
    localStorage.setItem(key, String(Math.round(width)));
  } catch {
    // The storage is full: the width holds until the window closes.
  }
};
