/*
 * Builds the rail from the window's page definitions and sorts each page into one of three places:
 * an icon, the list behind the last icon, or the end of the rail. The layout context holds what
 * was hidden, pinned and reordered, and the window page context holds which page is current.
 */
import { ProductMark } from '@tevu/brand/product-mark.tsx';
import { PageRail, type RailEntry } from '@tevu/ui/features/window/page-rail.tsx';
import { RailButton } from '@tevu/ui/features/window/rail-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, For } from 'solid-js';
import { useLayout } from '../layout-context.tsx';
import { windowPages } from '../pages/window-pages.ts';
import { useWindowPage } from '../window-page-context.tsx';
import './page-rail.css';

/** The pages of the window. */
export const WorkspacePageRail = () => {
  const { t } = useText();
  const layout = useLayout();
  const { page, showAgents, showPage } = useWindowPage();

  // Each useRail runs once, during setup, where contexts can be read. The facts it returns are
  // functions, so they are asked again whenever the entries are computed.
  const pages = windowPages.map((shown) => ({ ...shown, facts: shown.useRail?.() ?? {} }));
  type Page = (typeof pages)[number];
  // Only an explicit false withdraws a page; one that says nothing about it is offered.
  const offered = (): readonly Page[] => pages.filter(({ facts }) => facts.isOffered?.() !== false);
  // When the current page is withdrawn, the window falls back to the agents instead of staying on
  // a page without an entry.
  createEffect(() => {
    if (!offered().some(({ id }) => id === page())) showAgents();
  });

  /** The others are listed behind the last icon. */
  const hasIcon = ({ id, place }: Page): boolean =>
    place === 'list' ? !layout.railHidden().includes(id) : place === 'more' && layout.railPinned(id);
  // A page from the list behind got its icon by being pinned, so hiding it removes the pin. Others
  // are recorded as hidden.
  const hide = (id: string): void => {
    if (pages.find((one) => one.id === id)?.place === 'more') layout.setRailPinned(id, false);
    else layout.hideRailItem(id);
  };
  // Reads the signals at each call, so titles, the current mark and attention labels stay up to
  // date in the rail.
  const entriesOf = (wanted: (one: Page) => boolean): RailEntry[] =>
    offered()
      .filter(wanted)
      .map(({ id, title, icon, facts }) => ({
        id,
        label: t(title),
        icon,
        isCurrent: page() === id,
        attentionLabel: facts.attentionLabel?.(),
        // A page with its own open handler gets the pressed button and decides what happens;
        // showPage is then not called.
        open: (button) => (facts.open ? facts.open(button) : showPage(id)),
      }));

  return (
    <PageRail
      label={t('app.rail.label')}
      top={<ProductMark class="page-rail-mark" />}
      entries={entriesOf(hasIcon)}
      more={entriesOf((one) => one.place !== 'end' && !hasIcon(one))}
      savedOrder={layout.railOrder()}
      onOrder={layout.setRailOrder}
      onHide={hide}
    >
      <For each={entriesOf(({ place }) => place === 'end')}>
        {(entry) => (
          <RailButton label={entry.label} current={entry.isCurrent} attentionLabel={entry.attentionLabel} onClick={entry.open}>
            <entry.icon />
          </RailButton>
        )}
      </For>
    </PageRail>
  );
};
