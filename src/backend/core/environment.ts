import { legacyOf } from '@tevu/contracts/legacy-names';

/** A `TEVU_` variable, or when it is not set the same variable under the name that older builds used. */
export const legacyEnvValue = (name: string, environment: NodeJS.ProcessEnv = process.env): string | undefined =>
  environment[name] ?? environment[legacyOf(name.toLowerCase()).toUpperCase()];
