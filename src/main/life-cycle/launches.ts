import { parseArgs } from 'node:util';
import { relaunchAfterExit } from '@tevu/shell/relaunch';

/** The folder that a command line chooses for all state of its installation. */
export const chosenUserData = (launchArguments: readonly string[]): string | null => {
  const { values } = parseArgs({ args: [...launchArguments], options: { 'user-data-dir': { type: 'string' } }, strict: false });
  const folder = values['user-data-dir'];
  return typeof folder === 'string' && folder !== '' ? folder : null;
};

const isLink = (text: string): boolean => text.startsWith('tevu:');

/** Starts the application again, as it was started, once this process has ended; with the link of the other launch, if any. */
export const relaunchFor = (otherArguments: readonly string[]): void => {
  const own = process.argv.slice(1).filter((text) => !isLink(text));
  relaunchAfterExit(process.execPath, [...own, ...otherArguments.filter(isLink).slice(-1)]);
};
