import axe from 'axe-core';
import { render } from 'solid-js/web';
import { afterEach, expect, test } from 'vitest';
import '@tevu/ui/base.css';
import './frame/frame.css';
import { galleryPages } from './frame/pages.ts';

let dispose = () => {};
afterEach(() => {
  dispose();
  document.documentElement.removeAttribute('data-tevu-color-scheme');
});

const cases = galleryPages.flatMap((page) => ['dark', 'light'].map((scheme) => [page.name, scheme, page] as const));

test.each(cases)('%s, %s: nothing that keeps a person out', async (_name, scheme, page) => {
  document.documentElement.setAttribute('data-tevu-color-scheme', scheme);
  const Content = await page.load();
  dispose = render(
    () => (
      <main class="gallery-sheet">
        <h1>{page.title}</h1>
        <Content />
      </main>
    ),
    document.body,
  );
  // The ends of Kobalte's focus trap only pass the focus on, so nobody finds them among the items of a menu.
  for (const end of document.querySelectorAll('[data-focus-trap]')) end.remove();
  // What fades in has its full colours only afterwards.
  await new Promise(requestAnimationFrame);
  for (const animation of document.getAnimations()) if (animation.effect?.getTiming().iterations === 1) animation.finish();
  // The browser itself lets the keyboard into whatever scrolls and holds nothing else to focus.
  const rules = { region: { enabled: false }, 'scrollable-region-focusable': { enabled: false } };
  const { violations } = await axe.run(document.body, { resultTypes: ['violations'], rules });
  const serious = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)} ${failureSummary}`));
  expect(serious).toEqual([]);
});
