import { test } from 'vitest';
import { tryProgram } from './support/program-journey.ts';

test.each(['opencode', 'grok', 'cline', 'pi'] as const)('%s works as a person expects of an agent', tryProgram);
