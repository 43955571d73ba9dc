import { execFile } from 'node:child_process';
import { homedir } from 'node:os';
import { findProgram } from './find-program.ts';

/** A program of the desktop that shows a dialog, prints the chosen path and ends. */
interface DialogProgram {
  readonly program: string;
  readonly chooseFolder: (title: string) => readonly string[];
  readonly saveFile?: (title: string, path: string) => readonly string[];
  readonly tell: (title: string, text: string) => readonly string[];
}

const ZENITY: DialogProgram = {
  program: 'zenity',
  chooseFolder: (title) => ['--file-selection', '--directory', `--title=${title}`],
  saveFile: (title, path) => ['--file-selection', '--save', '--confirm-overwrite', `--title=${title}`, `--filename=${path}`],
  tell: (title, text) => ['--error', '--no-markup', `--title=${title}`, `--text=${text}`],
};
const KDIALOG: DialogProgram = {
  program: 'kdialog',
  chooseFolder: (title) => ['--title', title, '--getexistingdirectory', homedir()],
  saveFile: (title, path) => ['--title', title, '--getsavefilename', path],
  tell: (title, text) => ['--title', title, '--error', text],
};
const OSASCRIPT: DialogProgram = {
  program: 'osascript',
  chooseFolder: (title) => [
    ...['on run arguments', 'POSIX path of (choose folder with prompt (item 1 of arguments))', 'end run'].flatMap((line) => [
      '-e',
      line,
    ]),
    title,
  ],
  tell: (title, text) => [
    ...[
      'on run arguments',
      'display dialog (item 2 of arguments) with title (item 1 of arguments) buttons {"OK"} default button 1',
      'end run',
    ].flatMap((line) => ['-e', line]),
    title,
    text,
  ],
};
/** No sign of the text can end it. */
const powershellText = (text: string): string =>
  `[Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${Buffer.from(text).toString('base64')}'))`;
const POWERSHELL: DialogProgram = {
  program: 'powershell.exe',
  chooseFolder: (title) => [
    '-NoProfile',
    '-STA',
    '-Command',
    `Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = [Text.Encoding]::UTF8
$dialog = New-Object Windows.Forms.FolderBrowserDialog
$dialog.Description = ${powershellText(title)}
if ($dialog.ShowDialog() -eq 'OK') { [Console]::Write($dialog.SelectedPath) }`,
  ],
  tell: (title, text) => [
    '-NoProfile',
    '-STA',
    '-Command',
    `Add-Type -AssemblyName System.Windows.Forms
[void][Windows.Forms.MessageBox]::Show(${powershellText(text)}, ${powershellText(title)})`,
  ],
};

export const findDialogProgram = (): DialogProgram | null => {
  if (process.platform === 'darwin') return OSASCRIPT;
  if (process.platform === 'win32') return POWERSHELL;
  const found = findProgram(process.env.XDG_CURRENT_DESKTOP?.includes('KDE') ? ['kdialog', 'zenity'] : ['zenity', 'kdialog']);
  return found && (found === 'zenity' ? ZENITY : KDIALOG);
};

/** The chosen path, or null when the person chose none. */
export const askForPath = (program: string, programArguments: readonly string[]): Promise<string | null> =>
  new Promise((resolve, reject) => {
    execFile(program, programArguments, (failure, output) => {
      // all of them end with status 1 when the person cancels
      if (failure && failure.code !== 1) reject(failure);
      else resolve(output.replace(/\r?\n$/, '') || null);
    });
  });

/** Says something where the application has no window for it. Resolves when the person has read it; does nothing without a program. */
export const showSystemMessage = async (title: string, text: string): Promise<void> => {
  const dialog = findDialogProgram();
  if (dialog) await askForPath(dialog.program, dialog.tell(title, text)).catch(() => {});
};
