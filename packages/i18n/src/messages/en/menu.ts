import { defineMessages } from '../../define-messages.ts';

export default defineMessages('menu', {
  'menu.copyLink': 'Copy link',
  'menu.cut': 'Cut',
  'menu.paste': 'Paste',
  'menu.selectAll': 'Select all',
  'menu.trayOpen': 'Open tevu',
  'menu.trayQuit': 'Quit tevu',
  'menu.trayTooltip': 'tevu',
});
