import { createSimpleContext } from '../../simple-context.tsx';
import type { Turns } from './turns.ts';

const turns = createSimpleContext({
  name: 'Turns',
  init: (): Turns => {
    throw new Error('Turns are not there yet.');
  },
});
export const TurnsProvider = turns.provider;
export const useTurns = turns.use;
