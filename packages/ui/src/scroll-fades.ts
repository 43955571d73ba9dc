import { createStore } from 'solid-js/store';
import './scroll-fades.css';

/** Scroll offsets are fractions on some screens. */
const edgeTolerance = 1;

/**
 * Fades the content of a scrolling element at an edge behind which there is more. `classes` go to that element's
 * `classList`; call `measure` as it scrolls and `stop` when the view goes.
 */
export const createScrollFades = () => {
  const [more, setMore] = createStore({ top: false, bottom: false });
  let scroller: HTMLElement | undefined;
  let ownSize: ResizeObserver | undefined;
  let contentSize: ResizeObserver | undefined;

  const measure = (): void => {
    if (!scroller) return;
    const { scrollTop, scrollHeight, clientHeight } = scroller;
    setMore({ top: scrollTop > edgeTolerance, bottom: scrollHeight - scrollTop - clientHeight > edgeTolerance });
  };
  const remeasure = (): void => {
    requestAnimationFrame(measure);
  };
  /** Takes an element that the caller observes itself. */
  const adopt = (element: HTMLElement): void => {
    scroller = element;
  };

  return {
    bind: (element: HTMLElement): void => {
      adopt(element);
      ownSize?.disconnect();
      ownSize = new ResizeObserver(measure);
      ownSize.observe(element);
      remeasure();
    },
    adopt,
    /** Measures whenever content grows or shrinks inside a scroller that keeps its size. */
    watch: (content: HTMLElement): void => {
      contentSize ??= new ResizeObserver(measure);
      contentSize.observe(content);
    },
    measure,
    remeasure,
    classes: () => ({ 'tevu-scroll-fade-top': more.top, 'tevu-scroll-fade-bottom': more.bottom }),
    stop: (): void => {
      ownSize?.disconnect();
      contentSize?.disconnect();
      ownSize = undefined;
      contentSize = undefined;
    },
  };
};
