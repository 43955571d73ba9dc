/*
 * English texts for choosing, cropping and removing a photo. Cropping has a second title for
 * groups, and its texts also cover loading, saving and another try.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('avatar', {
  'avatar.crop.apply': 'Use this photo',
  'avatar.crop.area': 'photo to crop',
  'avatar.crop.chooseOther': 'Choose another',
  'avatar.crop.gif': 'Stays animated',
  'avatar.crop.loading': 'Loading the photo',
  'avatar.crop.retry': 'Try again',
  'avatar.crop.saving': 'Saving…',
  'avatar.crop.title': 'Crop the photo',
  'avatar.crop.titleGroup': 'Crop the photo of the group',
  'avatar.drop': 'Drop the photo',
  'avatar.remove': 'Remove',
  'avatar.removed': 'Photo removed',
  'avatar.undo': 'Undo',
});
