/** In pixels, like a pinned chat. */
export const DRAG_CARD_SIZE = { width: 72, height: 76 };

/** What follows the pointer: the face and the name of the chat. */
export const createSidebarChatDragCard = (source: HTMLElement): HTMLElement => {
  const card = document.createElement('div');
  card.className = 'sidebar-drag-card';
  const face = source.querySelector('.agent-avatar')?.cloneNode(true);
  const name = document.createElement('span');
  name.textContent = source.querySelector('.agent-row-name')?.textContent?.trim() || 'Chat';
  card.append(...(face ? [face] : []), name);
  return card;
};
