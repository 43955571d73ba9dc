/*
 * Keeps the latest presence snapshot of one server and works out from it which member is the
 * signed-in person. Pushed snapshots and one initial request fill the same signal, and the member
 * lookups are computed from it at every call.
 */
import type { PresenceMember, TeamPresenceSnapshot } from '@tevu/contracts/team-members';
import { createSignal, onCleanup } from 'solid-js';
import { serversPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useAuth } from '../account/auth-context.tsx';
import { useServers } from '../servers/servers-context.tsx';

const NOBODY: TeamPresenceSnapshot = { serverId: null, members: [], updatedAt: new Date(0).toISOString() };

/**
 * Makes addresses comparable: spaces around them and upper case do not count.
 */
const plain = (address: string | null): string => address?.trim().toLowerCase() ?? '';

/** Who is on the server, and which of them the person at this computer is. */
const presence = createSimpleContext({
  name: 'Presence',
  init: () => {
    const { signedInAccount } = useAuth();
    // Read once, so this provider stays with the server that was active when it was set up.
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();
    const [teamPresence, setTeamPresence] = createSignal<TeamPresenceSnapshot | null>(null);
    const members = (): readonly PresenceMember[] => teamPresence()?.members ?? [];

    onCleanup(
      serversPort().servers.onScopedPresence(({ serverId: from, snapshot }) => {
        if (from === serverId) setTeamPresence(snapshot);
      }),
    );
    // The subscription above already listens when this request starts. A snapshot that was pushed
    // meanwhile is kept and the answer dropped; an answer after the scope has ended is ignored,
    // and a failed request leaves the signal as it is.
    serversPort()
      .servers.getPresenceFor(serverId)
      .then(
        (snapshot) => isCurrent() && setTeamPresence((newer) => newer ?? snapshot),
        () => {},
      );

    /** The account and the server know the person under different ids: only the address with which they signed in is the same. */
    const currentTeamMember = (): PresenceMember | null => {
      // An account with an address matches a member's email or username; one without is matched by
      // its id against the username.
      const account = signedInAccount();
      if (!account) return null;
      const email = plain(account.email);
      const isPerson = (member: PresenceMember): boolean =>
        email ? plain(member.email) === email || plain(member.username) === email : member.username === account.id;
      return members().find(isPerson) ?? null;
    };

    return {
      teamPresence: () => teamPresence() ?? NOBODY,
      setTeamPresence,
      currentTeamMember,
      /** Those whom the person may write to. */
      directPeople: (): readonly PresenceMember[] => {
        // Until the person is found among the members the list is empty, as they could not be left
        // out of it.
        const person = currentTeamMember();
        return person ? members().filter(({ id, disabled }) => id !== person.id && !disabled) : [];
      },
    };
  },
});
export const PresenceProvider = presence.provider;
export const usePresence = presence.use;
