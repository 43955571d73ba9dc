/*
 * Supplies the English texts for making, listing, renaming and switching spaces, including what is
 * said while the connection is down.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * In rename.conflict.body {name} is the name the other person gave, not the one just typed. When a
 * switch fails, the title takes the target as {name} and the body the space that is still open as
 * {current}. source.ts reads space.defaultName by its key.
 */
export default defineMessages('space', {
  'space.create.action': 'New space',
  'space.create.failed.body': 'Try again.',
  'space.create.failed.title': 'The space was not made',
  'space.create.limit': 'You can have {max} spaces at most. Archive one first.',
  'space.defaultName': 'General',
  'space.empty.body': 'Make a space or take one out of the archive.',
  'space.empty.openArchive': 'Open the archive',
  'space.empty.title': 'No open space',
  'space.list.archive': 'Archive ({count})',
  'space.list.more': { one: '{count} more space', other: '{count} more spaces' },
  'space.list.open': 'All spaces',
  'space.offline.mutations': 'Spaces can be changed when the connection is back.',
  'space.rename.conflict.body': 'It is called {name} now. Save again to use your name.',
  'space.rename.conflict.title': 'Someone else renamed this space',
  'space.rename.failed': 'The space could not be renamed.',
  'space.switch.failed.body': 'You are still in {current}.',
  'space.switch.failed.title': '{name} could not be opened',
  'space.switch.offline': '{name} opens when the connection is back.',
  'space.switch.opening': 'Opening {name}…',
});
