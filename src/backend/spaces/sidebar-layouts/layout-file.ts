import { readFileSync, renameSync } from 'node:fs';
import { uuid } from '@tevu/contracts/decoder-kit';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { emptySidebarLayout, isSidebarLayoutSnapshot, type SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { currentIdOf } from '../../agent/roster/older-builds.ts';
import { isMissingFileError, writeFileAtomically } from '../../core/atomic-files.ts';
import { createTevuLogger } from '../../core/logger.ts';

const logger = createTevuLogger('sidebar-layouts');
const VERSION = 2;

/** Holds what pages may rely on beyond the shape of a layout. */
const isWhole = ({ sections, agentAssignments }: SidebarLayoutSnapshot): boolean => {
  const ids = new Set(sections.map(({ id }) => id));
  const names = new Set(sections.map(({ name }) => name.toLocaleLowerCase()));
  return (
    names.size === sections.length &&
    sections.every(({ id, name }) => uuid.is(id) && name !== '' && name === name.trim()) &&
    Object.values(agentAssignments).every((sectionId) => ids.has(sectionId))
  );
};

/** Agents were called bots when the file was written. An agent that is in it under both names keeps the place of its own. */
const withCurrentIds = (layout: SidebarLayoutSnapshot): SidebarLayoutSnapshot => {
  const renamed = Object.entries(layout.agentAssignments).map(([id, sectionId]) => [currentIdOf(id), sectionId]);
  return {
    ...layout,
    agentAssignments: { ...Object.fromEntries(renamed), ...layout.agentAssignments },
    agentOrder: [...new Set(layout.agentOrder.map(currentIdOf))],
  };
};

const parse = (content: string): SidebarLayoutSnapshot | null => {
  let file: unknown;
  try {
    file = JSON.parse(content);
  } catch {
    return null;
  }
  if (!isDynamicRecord(file)) return null;
  // The first version had no order of chats.
  const { version: _version, agentOrder = [], ...stored } = file;
  const layout = { ...stored, agentOrder };
  return isSidebarLayoutSnapshot(layout) && isWhole(layout) ? withCurrentIds(layout) : null;
};

/** A damaged file is set aside and the sidebar begins anew; a file that cannot be read now is left alone, and fails. */
export const readLayoutFile = (path: string): SidebarLayoutSnapshot => {
  let content: string;
  try {
    content = readFileSync(path, 'utf8');
  } catch (failure) {
    if (isMissingFileError(failure)) return emptySidebarLayout();
    throw failure;
  }
  const layout = parse(content);
  if (layout !== null) return layout;
  const aside = `${path}.corrupt-${Date.now()}`;
  logger.error('A sidebar layout is damaged and was set aside.', { aside });
  renameSync(path, aside);
  return emptySidebarLayout();
};

export const writeLayoutFile = (path: string, layout: SidebarLayoutSnapshot) =>
  writeFileAtomically(path, `${JSON.stringify({ version: VERSION, ...layout })}\n`, { createDirectory: true });
