/*
 * Words the shared tables in English, with separate texts for a living keeper, a deleted one and
 * the user.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('sharedTable', {
  'sharedTable.deleteFailed': 'The table could not be deleted.',
  'sharedTable.keptBy': 'Kept by {name}',
  'sharedTable.keptByDeleted': 'Kept by a deleted agent',
  'sharedTable.loadFailed': 'The tables could not be loaded.',
  'sharedTable.madeOutside': 'Made by you',
});
