/** While a picture shows large, its place in the message stays empty: it has moved, and comes back there. */
export const createHiddenThumbnail = () => {
  let hidden: Animation | undefined;
  return {
    hide(thumbnail: Element | undefined): void {
      hidden?.cancel();
      hidden = thumbnail?.animate({ opacity: 0 }, { duration: 0, fill: 'forwards' });
    },
    restore(): void {
      hidden?.cancel();
      hidden = undefined;
    },
  };
};

/** The place of a thumbnail when a person sees it. */
export const visiblePlace = (thumbnail: Element | undefined): DOMRect | undefined => {
  if (!thumbnail?.isConnected) return undefined;
  const place = thumbnail.getBoundingClientRect();
  const isVisible = place.width > 0 && place.bottom > 0 && place.top < innerHeight && place.right > 0 && place.left < innerWidth;
  return isVisible ? place : undefined;
};
