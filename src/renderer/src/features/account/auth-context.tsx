import type { AccountPicture, CentralAuthState, CentralAuthUser } from '@tevu/contracts/central-auth';
import { createSignal, onCleanup, onMount } from 'solid-js';
import { appPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';

/** For so long a new sign-in has the window to itself. */
const SUCCESS_HOLD_MS = 1600;

const auth = createSimpleContext({
  name: 'Auth',
  init: () => {
    const [centralAuth, setCentralAuth] = createSignal<CentralAuthState>({ status: 'loading' });
    const [authSuccessVisible, setAuthSuccessVisible] = createSignal(false);
    let hold: ReturnType<typeof setTimeout> | undefined;
    let isKnown = false;

    const apply = (state: CentralAuthState): void => {
      isKnown = true;
      const completesCode = state.status === 'signed_in' && centralAuth().status === 'code_sent';
      if (completesCode || state.status !== 'signed_in') {
        clearTimeout(hold);
        setAuthSuccessVisible(completesCode);
        if (completesCode) hold = setTimeout(() => setAuthSuccessVisible(false), SUCCESS_HOLD_MS);
      }
      setCentralAuth(state);
    };
    /** The caller shows a failure. */
    const applyAnswer = async (answer: Promise<CentralAuthState>): Promise<void> => apply(await answer);

    onMount(() => {
      const account = appPort().auth;
      onCleanup(account.onChanged(apply));
      onCleanup(() => clearTimeout(hold));
      account.getState().then(
        // Whatever was heard meanwhile is newer.
        (state) => !isKnown && apply(state),
        ({ message }: Error) => !isKnown && apply({ status: 'error', issue: { code: 'auth_api_unavailable', message } }),
      );
    });

    return {
      centralAuth,
      signedInAccount: (): CentralAuthUser | null => {
        const state = centralAuth();
        return state.status === 'signed_in' ? state.user : null;
      },
      /** Keeps the workspace out of view while the person sees that the sign-in worked. */
      authSuccessVisible,
      retryCentralAuth: () => applyAnswer(appPort().auth.retry()),
      requestEmailCode: (email: string) => applyAnswer(appPort().auth.requestEmailCode(email)),
      verifyEmailCode: (challengeId: string, code: string) => applyAnswer(appPort().auth.verifyEmailCode({ challengeId, code })),
      logoutCentralAccount: () => applyAnswer(appPort().auth.logout()),
      updateAccountName: (name: string) => applyAnswer(appPort().auth.updateName(name)),
      updateAccountAvatar: (picture: AccountPicture | null) => applyAnswer(appPort().auth.updateAvatar(picture)),
    };
  },
});
export const AuthProvider = auth.provider;
export const useAuth = auth.use;
