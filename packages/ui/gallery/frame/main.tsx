/*
 * Draws one gallery page chosen by the address: page names it, scheme sets the colours and bare
 * leaves out the list. Links are plain anchors that load the document anew, so they carry the
 * current scheme along. The sheet gets data-ready once the page's component has loaded.
 */
import { createResource, createSignal, For, Show } from 'solid-js';
import { Dynamic, render } from 'solid-js/web';
import '@tevu/ui/base.css';
import './frame.css';
import { galleryPages } from './pages.ts';

const address = new URLSearchParams(location.search);
const wanted = address.get('page');
/** Pictures show the page alone. */
const bare = address.has('bare');

const [scheme, setScheme] = createSignal(address.get('scheme') ?? 'dark');
/**
 * Dark is the absence of the attribute. toggleAttribute removes it for anything but light and
 * otherwise adds it empty, so the value is written afterwards.
 */
const applyScheme = (next: string) => {
  document.documentElement.toggleAttribute('data-tevu-color-scheme', next === 'light');
  if (next === 'light') document.documentElement.setAttribute('data-tevu-color-scheme', next);
  setScheme(next);
};
applyScheme(scheme());

/**
 * An absent or unknown name falls back to the first page.
 */
const page = galleryPages.find(({ name }) => name === wanted) ?? galleryPages[0];

const Gallery = () => {
  const [content] = createResource(() => page?.load());
  return (
    <div class="gallery" data-bare={bare ? '' : undefined}>
      <Show when={!bare}>
        <nav class="gallery-list" aria-label="Pages">
          <For each={galleryPages}>
            {(entry) => (
              <a href={`?page=${entry.name}&scheme=${scheme()}`} aria-current={entry === page ? 'page' : undefined}>
                {entry.title}
              </a>
            )}
          </For>
          <button type="button" onClick={() => applyScheme(scheme() === 'light' ? 'dark' : 'light')}>
            {scheme() === 'light' ? 'Dark' : 'Light'} scheme
          </button>
        </nav>
      </Show>
      <main class="gallery-sheet" data-ready={content() ? '' : undefined}>
        <h1>{page?.title}</h1>
        <div class="gallery-page">
          <Dynamic component={content()} />
        </div>
      </main>
    </div>
  );
};

render(() => <Gallery />, document.body);
