import type { AccountPicture, CentralAuthState, CentralAuthUser } from '@tevu/contracts/central-auth';
import { createSignal, onCleanup, onMount } from 'solid-js';
import { desktopAnalytics } from '../../analytics/desktop-analytics.ts';
import { tracked } from '../../analytics/tracked.ts';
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
    /** A state with an issue says why it did not work. */
    const outcomeOf = (state: CentralAuthState, isDone: boolean, done: string) => ({
      result: isDone ? done : 'failed',
      ...('issue' in state && state.issue && { failure_code: state.issue.code }),
    });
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
      requestEmailCode: async (email: string): Promise<void> => {
        const { track } = desktopAnalytics.anonymousScope();
        try {
          const state = await appPort().auth.requestEmailCode(email);
          track('account_sign_in_started', outcomeOf(state, state.status === 'code_sent', 'code_sent'));
          apply(state);
        } catch (failure) {
          track('account_sign_in_started', { result: 'failed', failure_code: 'request_failed' });
          throw failure;
        }
      },
      verifyEmailCode: async (challengeId: string, code: string): Promise<void> => {
        const { track } = desktopAnalytics.anonymousScope();
        try {
          const state = await appPort().auth.verifyEmailCode({ challengeId, code });
          apply(state);
          desktopAnalytics.setUser(state.status === 'signed_in' ? state.user : null);
          desktopAnalytics.track('account_sign_in_completed', outcomeOf(state, state.status === 'signed_in', 'succeeded'));
        } catch (failure) {
          track('account_sign_in_completed', { result: 'failed', failure_code: 'verification_failed' });
          throw failure;
        }
      },
      logoutCentralAccount: () =>
        applyAnswer(tracked(appPort().auth.logout(), { event: 'account_sign_out', failureCode: 'sign_out_failed' })),
      updateAccountName: (name: string) => applyAnswer(appPort().auth.updateName(name)),
      updateAccountAvatar: (picture: AccountPicture | null) => applyAnswer(appPort().auth.updateAvatar(picture)),
    };
  },
});
export const AuthProvider = auth.provider;
export const useAuth = auth.use;
