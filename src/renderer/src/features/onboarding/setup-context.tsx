import type { AppSetup, AppSetupState } from '@tevu/contracts/app-records';
import { createSignal } from 'solid-js';
import { appPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';

/** What was chosen when the application was set up, if it was. */
const setup = createSimpleContext({
  name: 'Setup',
  init: () => {
    const [setupState, setSetupState] = createSignal<AppSetupState | null>(null);
    const [readFailure, setReadFailure] = createSignal<unknown>(null);
    const [setupReadRetrying, setReading] = createSignal(false);

    const retrySetupRead = async (): Promise<void> => {
      setReading(true);
      try {
        setSetupState(await appPort().getSetupState());
        setReadFailure(null);
      } catch (failure) {
        setReadFailure(failure);
      } finally {
        setReading(false);
      }
    };
    void retrySetupRead();

    return {
      /** Null before it was read. */
      setupState,
      /** Null unless the saved state could not be read. */
      setupReadFailure: readFailure,
      setupReadRetrying,
      retrySetupRead,
      /** Goes on as on the first day. The next choice replaces what could not be read. */
      setUpAgain: () => setReadFailure(null),
      /** The provider, and perhaps the model, with which new agents begin. */
      saveSetup: async (choice: AppSetup): Promise<void> => {
        setSetupState(await appPort().saveSetup(choice));
      },
    };
  },
});
export const SetupProvider = setup.provider;
export const useSetup = setup.use;
