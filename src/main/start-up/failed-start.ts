import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { errorCode, errorMessage } from '@tevu/contracts/user-errors';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Translate } from '@tevu/i18n/translate';
import { BrowserStartError } from '@tevu/shell/chromium';
import { hasDisplay } from '@tevu/shell/has-display';
import { startShell } from '@tevu/shell/shell';
import { showSystemMessage } from '@tevu/shell/system-dialogs';
import { NOT_FOUND } from '../pages/application-pages.ts';
import { MessageBoxes } from '../windows/message-box.ts';

/** About what a start writes before the first window is there. */
const PROBE_BYTES = 1_048_576;

interface FailedStart {
  readonly failure: unknown;
  /** The folder that holds the person's data. */
  readonly userData: string;
  readonly translate: Translate<MessageKey>;
  /** Those of the running application, where it came so far. */
  readonly messageBoxes: MessageBoxes | null;
}

/** What is wrong with the folder itself, from which most failures of a start come, whatever they say. */
const folderTrouble = (folder: string): 'full' | 'closed' | null => {
  const probe = join(folder, `.write-test-${process.pid}`);
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(probe, new Uint8Array(PROBE_BYTES));
    return null;
  } catch (failure) {
    return ['ENOSPC', 'EDQUOT'].includes(errorCode(failure) ?? '') ? 'full' : 'closed';
  } finally {
    try {
      rmSync(probe, { force: true });
    } catch {
      // the folder itself is not there
    }
  }
};

const reasonOf = ({ failure, userData, translate }: FailedStart): string => {
  const trouble = folderTrouble(userData);
  if (trouble === 'full') return translate('error.kind.storage');
  if (trouble === 'closed') return translate('startup.folderClosed');
  if (failure instanceof BrowserStartError) return translate('startup.browserFailed', { reason: failure.reason });
  return errorMessage(failure, 'unknown');
};

/** Tells the person why there is no window, what it is about and what to do: in the terminal, and on the screen where there is one. */
export const tellFailedStart = async (start: FailedStart): Promise<void> => {
  const { userData, translate, messageBoxes } = start;
  const title = translate('startup.failedTitle');
  const detail = translate('startup.failedBody', { message: reasonOf(start), folder: userData });
  process.stderr.write(`\n${title}\n\n${detail}\n`);
  if (!hasDisplay()) return;
  const show = async (boxes: MessageBoxes): Promise<void> => {
    await boxes.ask({ title, detail, buttons: [translate('common.close')] });
  };
  try {
    await (messageBoxes ? show(messageBoxes) : withOwnBrowser(show));
  } catch {
    await showSystemMessage(title, detail);
  }
};

/** A browser that needs nothing of the data folder. */
const withOwnBrowser = async (use: (boxes: MessageBoxes) => Promise<void>): Promise<void> => {
  const profile = await mkdtemp(join(tmpdir(), 'tevu-message-'));
  try {
    const shell = await startShell({
      browser: process.env.TEVU_BROWSER ?? 'chromium',
      profile,
      windowClass: 'Tevu',
      pageOrigins: [schemeOrigin('app')],
      pageScript: '',
      onRequest: () => {},
      onLeave: () => {},
    });
    try {
      const boxes = new MessageBoxes(shell.windows);
      shell.schemes.handle(schemeOrigin('app'), (request) => boxes.respond(request) ?? NOT_FOUND);
      await use(boxes);
    } finally {
      await shell.stop();
    }
  } finally {
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
};
