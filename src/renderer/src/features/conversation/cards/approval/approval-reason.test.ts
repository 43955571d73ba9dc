import { expect, it } from 'vitest';
import { HOSTILE_COMMANDS } from '../../../../../../../tests/support/hostile-commands.ts';
import { approvalReasonDuplicatesCommand, unturned, visibleCommand } from './approval-reason.ts';

const PUSH = 'git push origin main';

it.each([
  ['  git   push\norigin main ', PUSH, true],
  ['`git push origin main`', PUSH, true],
  ['Execute `git push origin main`', PUSH, true],
  ['Run the command: git push origin main', PUSH, true],
  ['Publishes the branch with `git push origin main`', PUSH, false],
  ['Please run `git push…`', PUSH, true],
  ['Please run git push o...', PUSH, true],
  ['Please run `git pus…`', PUSH, false],
  ['Now please run `git push ori…`', PUSH, false],
  ['Waits for the server…', PUSH, false],
  ['Publish the branch', null, false],
  ['', PUSH, false],
])('%j says what the command %j says: %s', (reason, command, duplicates) => {
  expect(approvalReasonDuplicatesCommand(reason, command)).toBe(duplicates);
});

it('shows what a command would hide', () => {
  const family = '\u{1f468}\u200d\u{1f469}';
  expect(unturned(`Write \u202etxt.sh\u2069 ${family}`)).toBe(`Write \\u{202e}txt.sh\\u{2069} ${family}`);
  expect(visibleCommand('echo a\n\tb \u{1f642} Zoe\u0308')).toBe('echo a\n\tb \u{1f642} Zoe\u0308');
  expect(visibleCommand('rm a\u202e/b\u200b\rls\u3164\u001b[8m')).toBe(
    String.raw`rm a\u{202e}/b\u{200b}\u{d}ls\u{3164}\u{1b}[8m`,
  );
});

it.each(HOSTILE_COMMANDS.map((command) => [JSON.stringify(command).slice(0, 60), command]))(
  'draws every sign of %s',
  (_, command) => {
    const shown = visibleCommand(command);
    expect(shown).not.toMatch(/[^\P{C}\n\t]|[^\P{Z} ]|\p{M}{3}/u);
    const read = shown.replace(/\\u\{([0-9a-f]+)\}/g, (_sign, code) => String.fromCodePoint(Number.parseInt(code, 16)));
    expect(read).toBe(command);
  },
);
