import { test } from 'vitest';
import { tryProgram } from './support/program-journey.ts';

test('Claude Code works as a person expects of an agent', () => tryProgram('claude'));
