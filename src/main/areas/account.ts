import { join } from 'node:path';
import { LocalAccountManager } from '../../backend/account/local-account.ts';
import { LocalAccountSession } from '../../backend/account/local-account-session.ts';
import type { Application, Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly account: LocalAccountSession;
  }
}

export const builders = {
  account: ({ folders }) => new LocalAccountSession(new LocalAccountManager(join(folders.userData, 'local-account.json'))),
} satisfies Builders;

/** Without an account service a sign-in and a sign-out change nothing: the answer is the state as it is. */
export const register = ({ door, events, services }: Application): void => {
  const { account } = services;
  const state = () => account.state();
  door.register('auth', {
    getState: state,
    retry: state,
    requestEmailCode: state,
    verifyEmailCode: state,
    updateName: (name) => account.updateName(name),
    updateAvatar: (picture) => account.updateAvatar(picture),
    logout: state,
  });
  account.subscribe((changed) => events.send('auth', 'changed', changed));
};
