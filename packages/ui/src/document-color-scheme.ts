import { type Accessor, createRoot, createSignal } from 'solid-js';

export type ColorScheme = 'light' | 'dark';

const attribute = 'data-tevu-color-scheme';

const read = (): ColorScheme => (document.documentElement.getAttribute(attribute) === 'light' ? 'light' : 'dark');

let scheme: Accessor<ColorScheme> | undefined;

/** The scheme that the document shows now. Code that reads it follows a change. */
export const documentColorScheme: Accessor<ColorScheme> = () => {
  scheme ??= createRoot(() => {
    const [current, setCurrent] = createSignal(read());
    new MutationObserver(() => setCurrent(read())).observe(document.documentElement, { attributeFilter: [attribute] });
    return current;
  });
  return scheme();
};
