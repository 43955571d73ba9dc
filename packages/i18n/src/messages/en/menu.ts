import { defineMessages } from '../../define-messages.ts';

export default defineMessages('menu', {
  'menu.trayOpen': 'Open tevu',
  'menu.trayQuit': 'Quit tevu',
  'menu.trayTooltip': 'tevu',
});
