import { join } from 'node:path';
import { Effect } from 'effect';
import { LeftOverPrograms } from '../clients/left-over-programs.ts';
import { LaunchPaths } from '../clients/login-shell.ts';
import { ProgramDetection } from '../clients/program-detection.ts';
import { ProviderProcesses } from '../clients/provider-processes.ts';
import { ProviderRuntime, type ProviderRuntimeOptions } from './provider-runtime.ts';
import { ProviderUseSettingsStore } from './provider-use-settings.ts';

type BuiltHere = 'locate' | 'useSettings' | 'processes';
export interface ProviderServicesOptions extends Omit<ProviderRuntimeOptions, BuiltHere> {
  readonly userDataPath: string;
  /** The folder with the programs that come with the application. */
  readonly resources: string | null;
}

export interface ProviderServices {
  readonly runtime: ProviderRuntime;
  /** Where programs are looked for. */
  readonly launchPaths: LaunchPaths;
  /** For the resource monitor. */
  readonly processes: ProviderProcesses;
  /** The saved switches are read, then the programs start. */
  readonly start: Effect.Effect<void>;
  /** Ends the programs, and what still looks for them. */
  readonly stop: Effect.Effect<void>;
}

export const createProviderServices = ({ userDataPath, resources, ...options }: ProviderServicesOptions): ProviderServices => {
  const preferences = join(userDataPath, 'preferences');
  const launchPaths = new LaunchPaths({ file: join(preferences, 'launch-path.json') });
  const detection = new ProgramDetection({ launchPaths, resources });
  const useSettings = new ProviderUseSettingsStore(join(preferences, 'provider-use.json'));
  const leftOver = new LeftOverPrograms(join(userDataPath, 'agent-programs.json'));
  const processes = new ProviderProcesses(leftOver);
  const runtime = new ProviderRuntime({ ...options, locate: (program) => detection.resolve(program), useSettings, processes });
  return {
    runtime,
    launchPaths,
    processes,
    start: Effect.andThen(
      Effect.all([useSettings.load, Effect.promise(() => leftOver.end())], { concurrency: 'unbounded' }),
      runtime.start,
    ),
    stop: Effect.all([runtime.stop, launchPaths.stop], { concurrency: 'unbounded', discard: true }),
  };
};
