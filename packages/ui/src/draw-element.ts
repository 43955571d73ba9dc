import { createComponent, type JSX, mergeProps, type ValidComponent } from 'solid-js';
import { insert, spread } from 'solid-js/web';

/**
 * Draws an element, or a component, that the caller may choose: first with the attributes of its look, which are getters
 * where they change, then with whatever else the caller passes. Same as `Dynamic` with both spread, in a third of the time:
 * a chat holds hundreds of these.
 */
export const drawElement = (as: ValidComponent, look: object, rest: object, content: () => JSX.Element): JSX.Element => {
  if (typeof as !== 'string') {
    return createComponent(
      as,
      mergeProps(look, rest, {
        get children() {
          return content();
        },
      }),
    );
  }
  const element = document.createElement(as);
  spread(element, look, false, true);
  if (Object.keys(rest).length > 0) spread(element, rest, false, true);
  insert(element, content);
  return element;
};
