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
    try {
      // Without trust no command makes a link, a picture or markup; sizes end where a page ends.
      markup = typesetter.renderToString(source, { displayMode: isDisplay, trust: false, strict: 'ignore', maxSize: 20 });
    } catch {
      markup = null;
    }
    if (cache.size >= MATH_CACHE_LIMIT) cache.delete(cache.keys().next().value ?? '');
    cache.set(key, markup);
  }
  return markup;
};
