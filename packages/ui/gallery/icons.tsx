/*
 * Shows icon sizes, a labelled and a coloured icon, then every runtime export of the icon module.
 * A new icon appears by being exported, and whatever else that module exported would be drawn as a
 * component too.
 */
import * as icons from '@tevu/ui/icon.tsx';
import { For } from 'solid-js';
import { Row, Specimen } from './frame/specimen.tsx';

const { PlusIcon, SearchIcon, SettingsIcon } = icons;

export default () => (
  <>
    <Specimen title="Sizes" wide>
      <Row>
        <PlusIcon size="xs" />
        <PlusIcon size="sm" />
        <PlusIcon />
        <PlusIcon size="lg" />
        <SearchIcon label="Search" />
        <SettingsIcon style={{ color: 'var(--tevu-accent-text)' }} />
      </Row>
    </Specimen>
    <Specimen title="Every glyph" wide>
      <Row>
        <For each={Object.entries(icons)}>
          {([name, Glyph]) => (
            <span title={name}>
              <Glyph />
            </span>
          )}
        </For>
      </Row>
    </Specimen>
  </>
);
