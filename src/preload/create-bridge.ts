/*
 * Builds the frozen object that pages call, from the endpoint table and a few methods added by
 * hand. Each group's methods go to the top level, to `agent` or to a member named after the group.
 * The added methods narrow scoped events to the shown server or hand files to `FileImports`.
 * Members are attached to the top level last, once they are complete.
 */
import type { AgentEvent, ScopedAgentEvent } from '@tevu/contracts/agent-events';
import { AGENT_MEMBER_GROUPS, BRIDGE_ONLY_GROUPS, type BridgeObject, TOP_LEVEL_GROUPS } from '@tevu/contracts/bridge-object';
import { IPC_ENDPOINTS } from '@tevu/contracts/ipc-endpoints';
import type { EndpointGroup } from '@tevu/contracts/ipc-endpoints/endpoint';
import type { ScopedTeamPresence } from '@tevu/contracts/team-events';
import type { TeamPresenceSnapshot } from '@tevu/contracts/team-members';
import { endpointMethods, type MethodsContext } from './endpoint-methods.ts';
import type { FileImports } from './file-imports.ts';

/** Methods under one name each. */
class Member {
  readonly methods: Record<string, unknown> = {};

  add(name: string, method: unknown): void {
    // Several groups can share one member, where a second method of the same name would silently
    // replace the first.
    if (Object.hasOwn(this.methods, name)) throw new Error(`The preload has two methods named ${name}.`);
    this.methods[name] = method;
  }
}

const includes = (groups: readonly string[], group: string): boolean => groups.includes(group);

/** The object `tevu`. Fails when the endpoint table does not fit together: a page then has no bridge, rather than half of one. */
export const createBridge = (context: MethodsContext, imports: FileImports): BridgeObject => {
  const top = new Member();
  const agent = new Member();
  const members = new Map([['agent', agent]]);
  const memberOf = (group: string): Member => {
    if (includes(TOP_LEVEL_GROUPS, group)) return top;
    if (includes(AGENT_MEMBER_GROUPS, group)) return agent;
    const member = members.get(group) ?? new Member();
    members.set(group, member);
    return member;
  };
  for (const [group, endpoints] of Object.entries<EndpointGroup>(IPC_ENDPOINTS)) {
    if (includes(BRIDGE_ONLY_GROUPS, group)) continue;
    const member = memberOf(group);
    for (const [name, method] of endpointMethods(group, endpoints, context)) member.add(name, method);
  }

  const { selection } = context;
  // The same object as `top.methods`, still being filled: `bridge.agent` and `bridge.servers`
  // exist only after the last loop, so the listeners below may read them only when called.
  const bridge = top.methods as unknown as BridgeObject;
  agent.add('onEvent', (listener: (event: AgentEvent) => void) =>
    bridge.agent.onScopedEvent(({ serverId, event }: ScopedAgentEvent) => {
      // Compared as each event arrives, so a subscription follows the window to another server
      // without subscribing again.
      if (serverId === selection.serverId) listener(event);
    }),
  );
  agent.add('importFiles', imports.importFiles.bind(imports));
  agent.add('onAttachmentImport', imports.listen.bind(imports));
  memberOf('servers').add('onPresence', (listener: (snapshot: TeamPresenceSnapshot) => void) =>
    bridge.servers.onScopedPresence(({ serverId, snapshot }: ScopedTeamPresence) => {
      if (serverId === selection.serverId) listener(snapshot);
    }),
  );

  // Also throws if a member has the name of a top-level method. Freezing is shallow, so each
  // member is frozen by itself.
  for (const [name, { methods }] of members) top.add(name, Object.freeze(methods));
  return Object.freeze(bridge);
};
