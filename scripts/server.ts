// Runs Tevu without windows, as the server of a team; with a word behind it, administers the one that runs.
import { randomBytes } from 'node:crypto';
import { chmodSync, lstatSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { request as openRequest } from 'node:http';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { applicationFolders } from '../src/main/folders.ts';
import { serverModeOf } from '../src/main/server-mode/environment.ts';
import { PROOF_FOLDER_MODE } from '../src/main/server-mode/root-proofs.ts';

/**
 * Starts a server in this process, or speaks to one that already runs, over HTTP on a local
 * socket, and prints its answer. Folders and mode are worked out first and in the same way for
 * both sides, so that they arrive at the same socket and proof folder. Asking for the status needs
 * only ask; the commands about other computers go through askWithProof, which wraps it. A command
 * that fails ends in one sentence on the error output and exit status 1.
 */
const PORT = '47310';
const USAGE = `npm run server                      runs a server
npm run server -- status            says how it is
npm run server -- pair              lets another computer in, by a code
npm run server -- devices           lists the computers that are in
npm run server -- revoke NAME       shuts one out (--all: every one)
Add --user-data-dir FOLDER to each of them for another data folder than the usual one.`;

/**
 * Returning never lets this stand behind ??, so that mode below has a type without undefined.
 */
const stop = (sentence: string): never => {
  console.error(sentence);
  process.exit(1);
};

const folders = applicationFolders(process.argv.slice(2));
// The same for the server and for whoever administers it, whatever session they come from.
process.env.TEVU_SERVER = '1';
// Has to be set before serverModeOf receives the environment. An inherited runtime folder is
// replaced, whereas a port that the user chose is kept.
process.env.XDG_RUNTIME_DIR = join(folders.userData, 'run');
process.env.TEVU_TEAM_API_PORT ||= PORT;
const mode = serverModeOf(process.env) ?? stop('TEVU_HOSTED_SERVER is set: this is no server of your own.');

const runServer = async (): Promise<void> => {
  if (process.platform === 'win32') stop('A server runs on Linux and macOS.');
  mkdirSync(mode.runtimeFolder, { recursive: true, mode: 0o700 });
  // Loaded only here, so the commands that administer a server neither load the build code nor
  // build anything.
  const { build } = await import('./build.ts');
  // The folder of the bundle is named after its sources, so the path is known only once build()
  // has answered; the type comes from the source module.
  const { startServer }: typeof import('../src/main/main.ts') = await import(
    pathToFileURL(join((await build()).main, 'main.js')).href
  );
  if (!(await startServer(folders, mode))) {
    stop(`Another Tevu uses ${folders.userData}. End it, or choose another folder with --user-data-dir.`);
  }
  console.log(`The server is ready on port ${mode.teamApiPort}. Let a computer in with: npm run server -- pair`);
};

/** Sends a request over the control socket; answers its lines. */
const ask = (method: string, path: string, fields: Record<string, string> = {}): Promise<Map<string, string>> =>
  new Promise((resolve, reject) => {
    const request = openRequest({ socketPath: mode.controlSocket, method, path }, async (response) => {
      let text = '';
      for await (const chunk of response.setEncoding('utf8')) text += chunk;
      // What a server says must not steer the terminal.
      const lines = text
        .split('\n')
        .filter(Boolean)
        .map((line) => line.replaceAll(/\p{Cc}/gu, ' '));
      // Splits at the first equals sign only: a line "name=a=b" gives the key "name" and the value
      // "a=b".
      const answer = new Map(lines.map((line) => [line.slice(0, line.indexOf('=')), line.slice(line.indexOf('=') + 1)]));
      // For a refusal the server's code becomes the message of the error, which is how the end of
      // the script finds its sentence in REFUSALS.
      if (response.statusCode === 200) resolve(answer);
      else reject(new Error(answer.get('code')));
    });
    request.on('error', reject);
    request.end(new URLSearchParams(fields).toString());
  });

/** Shows the server that whoever asks may decide who gets in. */
const askWithProof = async (path: string, fields: Record<string, string> = {}): Promise<Map<string, string>> => {
  const { folder } = mode.rootProof;
  // lstat looks at a symbolic link itself instead of following it, so a link to a fitting folder
  // is no directory here and gets put aside.
  const found = lstatSync(folder, { throwIfNoEntry: false });
  const isOwn = found?.isDirectory() && found.uid === process.getuid?.() && (found.mode & 0o777) === PROOF_FOLDER_MODE;
  if (!isOwn) {
    // Made by somebody else, who could have prepared traps in it: it is put aside, and nothing in it is touched.
    if (found) renameSync(folder, `${folder}-${Date.now()}`);
    mkdirSync(folder);
    // What mkdirSync grants depends on the umask. Setting the mode exactly makes the comparison
    // above hold next time, so the folder is used again.
    chmodSync(folder, PROOF_FOLDER_MODE);
  }
  const proof = randomBytes(32).toString('hex');
  // The flag wx fails if the name exists, so the file is one that this process made, under its own
  // user.
  writeFileSync(join(folder, proof), '', { flag: 'wx', mode: 0o600 });
  try {
    return await ask('POST', path, { ...fields, proof });
  } finally {
    // The proof lasts for one request, whether that was granted, refused or never reached the
    // server.
    rmSync(join(folder, proof), { force: true });
  }
};

/**
 * Holds two kinds of keys: codes of system errors, such as ENOENT for a socket that is not there,
 * and codes that the server itself answers with.
 */
const REFUSALS: Readonly<Record<string, string>> = {
  ENOENT: 'No server runs with this data folder.',
  ECONNREFUSED: 'No server runs with this data folder.',
  EACCES: 'Only the user of the server and root can administer it.',
  root_required:
    'This user may not decide who gets in. Run the command as root if the server was started with TEVU_ROOT_PROOF_UID=0, and otherwise as the user of the server.',
  device_not_found: 'No computer of this name is in.',
  server_not_online: 'The server is not ready yet.',
};

/**
 * The folder option is declared although its value is not read here: otherwise, in
 * "--user-data-dir /srv/team pair", the folder would be taken for the command.
 */
const options = { all: { type: 'boolean' }, 'user-data-dir': { type: 'string' } } as const;
const { positionals, values } = parseArgs({ options, allowPositionals: true, strict: false });
const [command = 'run', name = ''] = positionals;
const commands: Readonly<Record<string, () => Promise<void>>> = {
  run: runServer,
  status: async () => {
    const status = await ask('GET', '/v1/status');
    for (const [key, value] of status) if (value) console.log(`${key.replaceAll('_', ' ')}: ${value}`);
  },
  pair: async () => {
    const answer = await askWithProof('/v1/pair');
    console.log('Enter this code on the other computer within 15 minutes:\n');
    console.log(answer.get('pairing_code'));
    console.log('\nWhoever uses it can do everything that an administrator of this server can.');
  },
  devices: async () => {
    // The field devices is only compared with zero; of the other fields the values are printed,
    // one to a line, without their keys.
    const { devices, ...rest } = Object.fromEntries(await askWithProof('/v1/members'));
    console.log(devices === '0' ? 'No other computer is in.' : Object.values(rest).join('\n'));
  },
  revoke: async () => {
    // Shutting out everyone has to be asked for with --all; a forgotten name shows the usage
    // instead. When both are given, --all wins.
    if (!name && !values.all) stop(USAGE);
    const answer = await askWithProof('/v1/revoke', values.all ? { all: '1' } : { member: name });
    console.log(`Shut out: ${answer.get('revoked')}`);
  },
};
/**
 * Looks at own keys only, so that a word such as toString, which every object inherits, is not run
 * as a command.
 */
const run = Object.hasOwn(commands, command) ? commands[command] : undefined;
if (!run) stop(USAGE);
try {
  await run!();
} catch (failure) {
  const { code, message } = failure as NodeJS.ErrnoException;
  stop(REFUSALS[code ?? ''] ?? REFUSALS[message] ?? `That failed: ${message}`);
}
