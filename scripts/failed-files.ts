/** A reporter for Vitest that writes down which files failed, and how, for a program that goes on from there. */
import { writeFileSync } from 'node:fs';
import type { Reporter, SerializedError, TestModule } from 'vitest/node';

export interface FailedFile {
  /** Empty when the failure belongs to no file. */
  readonly path: string;
  /** The first failure in it. */
  readonly failure: string;
}

const describe = ({ name, message, stacks }: SerializedError): string => {
  const [origin] = stacks ?? [];
  return `${name ?? 'Error'}: ${message}${origin ? `\n  at ${origin.file}:${origin.line}:${origin.column}` : ''}`;
};

const failureOf = (module: TestModule): string => {
  const [error] = module.errors();
  if (error) return describe(error);
  for (const suite of module.children.allSuites()) {
    const [first] = suite.errors();
    if (first) return `${suite.fullName}\n${describe(first)}`;
  }
  for (const test of module.children.allTests('failed')) {
    const [first] = test.result().errors ?? [];
    if (first) return `${test.fullName}\n${describe(first)}`;
  }
  return 'It did not come to its end.';
};

export default class FailedFiles implements Reporter {
  readonly #report = process.env.TEVU_FAILED_FILES!;

  onTestRunEnd(modules: readonly TestModule[], strayErrors: readonly SerializedError[]): void {
    const failed = new Map<string, string>();
    for (const module of modules) if (!module.ok()) failed.set(module.moduleId, failureOf(module));
    for (const error of strayErrors) {
      const path = String(error.VITEST_TEST_PATH ?? '');
      if (!failed.has(path)) failed.set(path, describe(error));
    }
    const files: readonly FailedFile[] = [...failed].map(([path, failure]) => ({ path, failure }));
    writeFileSync(this.#report, JSON.stringify(files));
  }
}
