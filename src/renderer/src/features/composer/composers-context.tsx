import { createSimpleContext } from '../../simple-context.tsx';
import type { Composers } from './composers.ts';

const composers = createSimpleContext({
  name: 'Composers',
  init: (): Composers => {
    throw new Error('Composers are not there yet.');
  },
});
export const ComposersProvider = composers.provider;
export const useComposers = composers.use;
