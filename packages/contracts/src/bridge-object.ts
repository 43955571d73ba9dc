/** The object `tevu` through which a page talks to the main process: its type follows from the endpoint table. */
import type { AgentEvent } from './agent-events.ts';
import type { AttachmentImportEvent, PageFile } from './attachment-imports.ts';
import type { EventKey, EventValueOf, PageMethod, RequestKey } from './ipc-endpoints/endpoint.ts';
import type { IpcEndpoints } from './ipc-endpoints.ts';
import type { TeamPresenceSnapshot } from './team-members.ts';

/** Removes exactly the listener that it was answered for. */
export type Unsubscribe = () => void;

export type GroupMethods<Group> = { readonly [Key in RequestKey<Group>]: PageMethod<Group[Key]> } & {
  readonly [Key in EventKey<Group> as `on${Capitalize<Key>}`]: (
    listener: (value: EventValueOf<Group[Key]>) => void,
  ) => Unsubscribe;
};

/** Groups whose methods stand on the bridge object itself. */
export const TOP_LEVEL_GROUPS = ['app', 'usageStats', 'sharedTools', 'providers'] as const;
/** Groups whose methods the member `agent` holds. */
export const AGENT_MEMBER_GROUPS = [
  'agent',
  'agentAdmin',
  'attachments',
  'delegation',
  'channelMemories',
  'sharedTables',
  'mcpServers',
] as const;
/** Only the bridge itself sends these. */
export const BRIDGE_ONLY_GROUPS = ['attachmentImports'] as const;

type Merged<Names extends keyof IpcEndpoints> = (
  Names extends unknown
    ? (methods: GroupMethods<IpcEndpoints[Names]>) => void
    : never
) extends (methods: infer All) => void
  ? All
  : never;

interface MadeByTheBridge {
  readonly agent: {
    /** The events of the server that this page shows. */
    onEvent(listener: (event: AgentEvent) => void): Unsubscribe;
    /** Makes draft attachments of files; how it goes is told to `onAttachmentImport`. */
    importFiles(files: readonly PageFile[]): Promise<void>;
    /** Also of files that were dropped on the page, pasted into it, or chosen in a marked file field. */
    onAttachmentImport(listener: (event: AttachmentImportEvent) => void): Unsubscribe;
  };
  readonly servers: {
    /** Who is there on the server that this page shows. */
    onPresence(listener: (snapshot: TeamPresenceSnapshot) => void): Unsubscribe;
  };
}

type Merging = (typeof TOP_LEVEL_GROUPS)[number] | (typeof AGENT_MEMBER_GROUPS)[number] | (typeof BRIDGE_ONLY_GROUPS)[number];
export type BridgeObject = Merged<(typeof TOP_LEVEL_GROUPS)[number]> & {
  readonly agent: Merged<(typeof AGENT_MEMBER_GROUPS)[number]>;
} & { readonly [Group in Exclude<keyof IpcEndpoints, Merging>]: GroupMethods<IpcEndpoints[Group]> } & MadeByTheBridge;
