import { PageRail, type RailEntry } from '@tevu/ui/features/window/page-rail.tsx';
import { RailButton } from '@tevu/ui/features/window/rail-button.tsx';
import { BotIcon, FolderIcon, MessageCircleIcon, PuzzleIcon, RepeatIcon, SettingsIcon, ShieldIcon } from '@tevu/ui/icon.tsx';
import { createSignal } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

const PAGES = [
  { id: 'agents', label: 'Agents', icon: MessageCircleIcon },
  { id: 'tasks', label: 'Tasks', icon: ShieldIcon, attentionLabel: 'Tasks, 2 wait for you' },
  { id: 'files', label: 'Files', icon: FolderIcon },
  { id: 'bots', label: 'Bots', icon: BotIcon },
];
const MORE = [
  { id: 'routines', label: 'Routines', icon: RepeatIcon },
  { id: 'apps', label: 'Apps', icon: PuzzleIcon },
];

export default () => {
  const [current, setCurrent] = createSignal('agents');
  const [order, setOrder] = createSignal<readonly string[]>([]);
  const entries = (pages: readonly Omit<RailEntry, 'open'>[]): RailEntry[] =>
    pages.map((page) => ({ ...page, isCurrent: page.id === current(), open: () => setCurrent(page.id) }));
  return (
    <Specimen title="Drag the icons, or move them with Alt and the arrow keys">
      <div style={{ display: 'flex', height: '360px' }}>
        <PageRail
          label="Pages"
          entries={entries(PAGES)}
          more={entries(MORE)}
          savedOrder={order()}
          onOrder={setOrder}
          onHide={() => {}}
        >
          <RailButton label="Settings">
            <SettingsIcon />
          </RailButton>
        </PageRail>
      </div>
    </Specimen>
  );
};
