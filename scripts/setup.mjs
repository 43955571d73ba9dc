// Makes a fresh checkout ready, then hands over to the step that was asked for.
// Runs on any Node from version 20 on, before a single package is there: it uses nothing but Node's own modules.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * Goes through steps that each need the one before: packages are installed if the lock file
 * changed, the Node among them is checked, a Chromium is found or installed for the steps that use
 * one, and then the chosen script runs under that Node. The script gets the remaining words, this
 * terminal and an extended environment, and its exit status becomes that of this process.
 */
const root = dirname(dirname(fileURLToPath(import.meta.url)));
const windows = process.platform === 'win32';
const steps = {
  start: 'start.ts',
  server: 'server.ts',
  test: 'test.ts',
  'test:real': 'test-real.ts',
  check: 'check.ts',
  bench: 'bench.ts',
  gallery: 'gallery.ts',
};

function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Runs a program to its end and answers its status. Whoever ends this script ends the program, which ends what it started. */
function supervise(program, words, options) {
  return new Promise((resolve) => {
    const child = spawn(program, words, { stdio: 'inherit', ...options });
    const pass = (signal) => child.kill(signal);
    const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
    // Listening for a signal turns off Node's habit of ending at once, so this process stays until
    // the child has ended. The listeners are removed afterwards because supervise runs once for
    // npm and again for the chosen step.
    for (const signal of signals) process.on(signal, pass);
    const end = (status) => {
      for (const signal of signals) process.off(signal, pass);
      resolve(status);
    };
    // The code is null when a signal ended the child, which counts as a failure.
    child.on('exit', (code) => end(code ?? 1));
    child.on('error', (error) => {
      console.error(`${program} did not start: ${error.message}`);
      end(1);
    });
  });
}

async function installPackages() {
  // The stamp holds the hash of the lock file that was last installed. It lies inside
  // node_modules, so deleting that folder also brings a new installation, and it is written only
  // after npm succeeded, so a failed attempt is repeated.
  const stamp = join(root, 'node_modules', '.tevu-lock');
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  console.log('Installing packages. This happens once, and again when they change.');
  // On Windows npm is a command script, which needs a shell to start.
  const status = await supervise('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd: root, shell: windows });
  if (status !== 0) stop('The packages could not be installed: see the lines above, then run the command again.');
  writeFileSync(stamp, wanted);
}

function installedRuntime() {
  const { dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const runtime = join(root, 'node_modules', 'node', 'bin', windows ? 'node.exe' : 'node');
  const version = existsSync(runtime) ? spawnSync(runtime, ['-v'], { encoding: 'utf8' }).stdout.trim() : 'missing';
  // Node prints its version with a v in front. The comparison is exact, so package.json has to
  // name one full version: a range such as ^24.0.0 would never match.
  if (version !== `v${dependencies.node}`) {
    stop(`Tevu needs its own Node ${dependencies.node} but found ${version}: delete node_modules and run the command again.`);
  }
  return runtime;
}

function findBrowser() {
  const chosen = process.env.TEVU_BROWSER;
  // A browser that was named but is not there stops the script, rather than being quietly replaced
  // by another.
  if (chosen) return existsSync(chosen) ? chosen : stop(`TEVU_BROWSER names no file: ${chosen}`);
  const names = [
    'chromium',
    'chromium-browser',
    'google-chrome-stable',
    'google-chrome',
    'chrome',
    'microsoft-edge',
    'brave-browser',
  ];
  // Folders come before names: with Google Chrome in the first folder of PATH and Chromium in the
  // second, Google Chrome is taken.
  const onPath = (process.env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap((folder) => names.map((name) => join(folder, windows ? `${name}.exe` : name)));
  const usual = {
    darwin: ['Chromium', 'Google Chrome', 'Microsoft Edge', 'Brave Browser'].flatMap((name) =>
      ['/Applications', join(process.env.HOME ?? '', 'Applications')].map(
        (folder) => `${folder}/${name}.app/Contents/MacOS/${name}`,
      ),
    ),
    win32: [process.env.LOCALAPPDATA, process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)']]
      .filter(Boolean)
      .flatMap((folder) =>
        [
          'Chromium\\Application\\chrome.exe',
          'Google\\Chrome\\Application\\chrome.exe',
          'Microsoft\\Edge\\Application\\msedge.exe',
        ].map((program) => join(folder, program)),
      ),
  };
  // The first path that exists wins, so PATH goes before the usual places. A platform without an
  // entry above gets the two Linux paths.
  return [...onPath, ...(usual[process.platform] ?? ['/usr/lib/chromium/chromium', '/snap/bin/chromium'])].find(existsSync);
}

function downloadedBrowser() {
  const folder = join(root, 'node_modules', '.cache', 'tevu-browser');
  const note = join(folder, 'program');
  // The note remembers where an earlier download put the program. The path is checked again, since
  // the browser may have been deleted while the note stayed.
  if (existsSync(note)) {
    const program = readFileSync(note, 'utf8');
    if (existsSync(program)) return program;
  }
  const { status, stdout } = spawnSync(
    'npm',
    [
      'exec',
      '--yes',
      '--package=@puppeteer/browsers@3.3.3',
      '--',
      'browsers',
      'install',
      'chrome@stable',
      '--path',
      folder,
      '--format',
      '{{path}}',
    ],
    { cwd: root, encoding: 'utf8', shell: windows, stdio: ['ignore', 'pipe', 'ignore'] },
  );
  // Only the last line is taken as the path, so anything printed before it does no harm. If npm
  // could not start, the status is null and the answer is undefined.
  const program = status === 0 ? stdout.trim().split('\n').at(-1) : '';
  if (!program || !existsSync(program)) return undefined;
  writeFileSync(note, program);
  return program;
}

function browser() {
  const found = findBrowser();
  if (found) return found;
  console.log('No Chromium was found. Installing one.');
  // Only root on a system with apt-get comes in here. The results of both calls are not looked at:
  // the second search below decides, and a download is tried only if that finds nothing.
  if (process.getuid?.() === 0 && spawnSync('apt-get', ['--version'], { stdio: 'ignore' }).status === 0) {
    spawnSync('apt-get', ['update'], { stdio: 'ignore' });
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  }
  return (
    findBrowser() ??
    downloadedBrowser() ??
    stop(
      'Tevu draws its windows with Chromium: install Chromium or Google Chrome, or name one in TEVU_BROWSER, then run the command again.',
    )
  );
}

const [step, ...rest] = process.argv.slice(2);
// Checked before anything is installed, so a mistyped step costs no time.
if (!Object.hasOwn(steps, step ?? '')) stop(`Choose one of: ${Object.keys(steps).join(', ')}.`);
await installPackages();
const runtime = installedRuntime();
/**
 * The browser is looked for only when the step needs one, so check and server also work where none
 * can be installed. The runtime's folder goes first in PATH, so that a plain "node" started
 * further down is the same Node.
 */
const status = await supervise(runtime, [join(root, 'scripts', steps[step]), ...rest], {
  env: {
    ...process.env,
    ...(['check', 'server'].includes(step) ? {} : { TEVU_BROWSER: browser() }),
    PATH: `${dirname(runtime)}${delimiter}${process.env.PATH ?? ''}`,
  },
});
process.exit(status);
