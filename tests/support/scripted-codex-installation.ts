import { chmod, mkdir, mkdtemp, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CodexScenario } from './scripted-codex.ts';

export type { CodexScenario } from './scripted-codex.ts';

interface ReceivedLine {
  readonly pid: number;
  readonly method?: string;
  readonly params?: Readonly<Record<string, unknown>>;
}

/**
 * Puts a scripted Codex into a folder of its own below the given one.
 *
 *   const codex = await installScriptedCodex(folder, { turns: [{ when: 'list', steps: [{ run: 'ls' }, { say: 'Done.' }] }] });
 *   await using application = await startApplication({ environment: codex.environment });
 */
export const installScriptedCodex = async (below: string, scenario: CodexScenario = {}): Promise<ScriptedCodexInstallation> => {
  await mkdir(below, { recursive: true });
  const installation = new ScriptedCodexInstallation(await mkdtemp(join(below, 'codex-')));
  await installation.play(scenario);
  // The search path may lead to a Node.js that does not run TypeScript.
  const command = [process.execPath, join(import.meta.dirname, 'scripted-codex.ts'), installation.folder];
  await writeFile(installation.executable, `#!/bin/sh\nexec ${command.map((part) => `'${part}'`).join(' ')} "$@"\n`);
  await chmod(installation.executable, 0o755);
  return installation;
};

export class ScriptedCodexInstallation {
  readonly folder: string;
  readonly executable: string;

  constructor(folder: string) {
    this.folder = folder;
    this.executable = join(folder, 'codex');
  }

  /** For an application that shall use it as the person's Codex. */
  get environment(): Record<string, string> {
    return { TEVU_CODEX_PATH: this.executable };
  }

  /** Holds from the next request on, also for a program that runs. */
  async play(scenario: CodexScenario): Promise<void> {
    const file = join(this.folder, 'scenario.json');
    await writeFile(`${file}.new`, JSON.stringify(scenario));
    await rename(`${file}.new`, file);
  }

  /** Every line that the program got, oldest first, and "started" for each of its starts. */
  async received(method?: string): Promise<ReceivedLine[]> {
    const log = await readFile(join(this.folder, 'received.jsonl'), 'utf8').catch(() => '');
    const complete = log.split('\n').slice(0, -1);
    const lines = complete.map((line) => JSON.parse(line) as ReceivedLine);
    return method === undefined ? lines : lines.filter((line) => line.method === method);
  }

  /** The program that started last, to kill it. */
  async processId(): Promise<number> {
    return (await this.received('started')).at(-1)!.pid;
  }
}
