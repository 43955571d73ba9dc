import { addLabelTooltip } from '../../../label-tooltip.tsx';

/** Says in a tooltip what an element has no room for: where it leads, or the end of its name. Nothing, when all is there. */
export const addMoreWords = (element: HTMLElement, words: () => string): void =>
  addLabelTooltip(element, {
    get content() {
      return words();
    },
    get disabled() {
      const isCut = [element, ...element.children].some(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1);
      return !isCut && element.textContent?.trim() === words();
    },
  });
