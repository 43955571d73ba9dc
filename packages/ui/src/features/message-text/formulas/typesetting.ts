import { createSignal } from 'solid-js';

type Katex = typeof import('katex').default;

const [katex, setKatex] = createSignal<Katex>();
let isLoading = false;

/** Loaded when the first formula shows. A load that fails is tried again by the next formula. */
const load = async (): Promise<void> => {
  if (isLoading) return;
  isLoading = true;
  try {
    const [loaded] = await Promise.all([import('katex'), import('./katex.css')]);
    setKatex(() => loaded.default);
  } catch {
    isLoading = false;
  }
};

/** Typesetting takes longer with the square of the length, and a formula that defines words can be a thousand times as long as it looks. */
const LONGEST = 10_000;
const LONGEST_WITH_DEFINITIONS = 300;
const definition = /\\(?:[gex]?def|(?:re)?newcommand|providecommand)(?![A-Za-z])/;
const typeset = (typesetter: Katex, source: string, displayMode: boolean): string | null => {
  const hasDefinitions = definition.test(source);
  if (source.length > (hasDefinitions ? LONGEST_WITH_DEFINITIONS : LONGEST)) return null;
  try {
    // Without trust no command makes a link, a picture or markup; sizes end where a page ends.
    const limits = { trust: false, maxSize: 20, maxExpand: hasDefinitions ? 200 : 1000 };
    return typesetter.renderToString(source, { displayMode, strict: 'ignore', ...limits });
  } catch {
    return null;
  }
};

const MATH_CACHE_LIMIT = 500;
const cache = new Map<string, string | null>();

/** The markup of a formula, null when it cannot be read, or nothing while the typesetter loads. */
export const renderMath = (source: string, isDisplay: boolean): string | null | undefined => {
  const typesetter = katex();
  if (!typesetter) {
    void load();
    return undefined;
  }
  const key = `${isDisplay ? 'd' : 'i'}${source}`;
  let markup = cache.get(key);
  if (markup === undefined) {
    markup = typeset(typesetter, source, isDisplay);
    if (cache.size >= MATH_CACHE_LIMIT) cache.delete(cache.keys().next().value ?? '');
    cache.set(key, markup);
  }
  return markup;
};
