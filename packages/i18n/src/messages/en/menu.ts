/*
 * Supplies the English labels for the edit and tray menus and the question asked before quitting.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * The title follows the count: 1 gives "1 agent is working", 3 gives "3 agents are working".
 */
export default defineMessages('menu', {
  'menu.copyLink': 'Copy link',
  'menu.cut': 'Cut',
  'menu.paste': 'Paste',
  'menu.quit.detail': 'Quitting stops the work halfway.',
  'menu.quit.runsOn': 'Quitting stops the work halfway. If you only close the window, it goes on.',
  'menu.quit.stay': 'Keep working',
  'menu.quit.title': { one: '{count} agent is working', other: '{count} agents are working' },
  'menu.selectAll': 'Select all',
  'menu.trayOpen': 'Open tevu',
  'menu.trayQuit': 'Quit tevu',
  'menu.trayTooltip': 'tevu',
});
