/** Projects: folders of a host that its owner shares with members, who read, change and follow the files in them. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  fieldDecoder,
  identifier,
  list,
  listing,
  matching,
  nullable,
  oneOf,
  type Predicate,
  position,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';

export const PROJECT_LIMITS = {
  projectsPerHost: 20,
  membersPerProject: 20,
  foldersPerProject: 10,
  nameLength: 80,
  labelLength: 160,
  /** File changes that a host remembers of each project. */
  eventRing: 2000,
  changesPerEvent: 200,
  allowedCommands: 100,
  commandLength: 1000,
  pathLength: 1024,
  hostPathLength: 4096,
  presence: 8,
} as const;
export const PROJECT_FILE_LIMITS = { chunkBytes: 1_048_576, requestsPerSecond: 20 } as const;

/** Stays below its folder on every system: not absolute, no drive, no step up, one kind of slash. */
const staysInside = (path: string): boolean =>
  !path.includes('\0') && !path.includes('\\') && !/^(?:\/|[A-Za-z]:)/.test(path) && !/(?:^|\/)\.\.?(?:\/|$)/.test(path);
/** A path within a project's folder; the empty one is the folder itself. */
export const projectPath: Rule<string> = where(text(PROJECT_LIMITS.pathLength), staysInside);
export const projectRelativePath: Decoder<string> = decoder(projectPath, 'Invalid project path.');
const place = record({ folderId: identifier, path: projectPath });
export interface ProjectPlace extends TypeOf<typeof place> {}
export const projectPlace: Rule<ProjectPlace> = place;

export const PROJECT_ROLES = ['owner', 'editor', 'viewer'] as const;
const invitedRole = oneOf(['editor', 'viewer']);
const policy = record({
  mode: oneOf(['ask', 'allowlist']),
  commands: list(text(PROJECT_LIMITS.commandLength), PROJECT_LIMITS.allowedCommands),
});
/** Whether members' commands wait for the owner, or run when they are listed. */
export interface ProjectExecPolicy extends TypeOf<typeof policy> {}
export const projectExecPolicy: Rule<ProjectExecPolicy> = policy;
const project = record({
  id: identifier,
  name: anyText,
  spaceId: identifier,
  /** The place on the host never leaves it. */
  folders: list(record({ id: identifier, label: text(PROJECT_LIMITS.labelLength) })),
  members: list(record({ memberId: identifier, role: oneOf(PROJECT_ROLES), canRun: boolean })),
  execPolicy: projectExecPolicy,
  rev: position,
});
export interface Project extends TypeOf<typeof project> {}
export const projectRecord: Rule<Project> = project;

const sha256: Rule<string> = matching(/^[0-9a-f]{64}$/);
const change = record({
  rev: count,
  at: time,
  folderId: identifier,
  path: projectPath,
  /** Where a moved file was. */
  from: nullable(projectPath),
  kind: oneOf(['create', 'modify', 'delete', 'move']),
  size: nullable(count),
  sha256: nullable(sha256),
  /** All null: a change that only the host's watcher saw. */
  actor: record({ memberId: nullable(identifier), agent: nullable(anyText), execId: nullable(identifier) }),
});
export interface ProjectChange extends TypeOf<typeof change> {}
export const projectChange: Rule<ProjectChange> = change;

const events = record({
  rev: count,
  /** The host no longer holds every change asked for: read the project anew. */
  reset: boolean,
  changes: list(projectChange, PROJECT_LIMITS.eventRing),
});
export interface ProjectEventsAnswer extends TypeOf<typeof events> {}
export const decodeProjectEvents: Decoder<ProjectEventsAnswer> = decoder<ProjectEventsAnswer>(events, 'Invalid project events.');

const treeEntry = record({ name: anyText, kind: oneOf(['file', 'directory']), size: count, modifiedAt: time });
const tree = record({
  entries: listing(treeEntry, 'project tree entry'),
  /** The last name of the page while more follow. */
  cursor: nullable(anyText),
  rev: count,
});
export interface ProjectTreePage extends TypeOf<typeof tree> {}
export const decodeProjectTreePage: Decoder<ProjectTreePage> = decoder<ProjectTreePage>(tree, 'Invalid project folder.');

const presence = record({
  projectId: identifier,
  memberId: identifier,
  online: boolean,
  viewing: nullable(projectPlace),
  lastActiveAt: time,
});
export interface ProjectPresenceEntry extends TypeOf<typeof presence> {}
const presenceList = record({ presence: listing<ProjectPresenceEntry>(presence, 'project presence', PROJECT_LIMITS.presence) });
export const decodeProjectPresence: Decoder<{ presence: ProjectPresenceEntry[] }> = decoder(
  presenceList,
  'Invalid project presence.',
);

const content = record({
  encoding: oneOf(['utf8', 'base64']),
  data: anyText,
  /** Of the whole file, as is `size`. */
  sha256,
  size: count,
  rev: count,
  truncated: boolean,
});
export interface ProjectFileContent extends TypeOf<typeof content> {}
export const isProjectFileContent: Predicate<ProjectFileContent> = content.is;

export const PROJECT_FAILURES = [
  'offline',
  'conflict',
  'locked',
  'too_large',
  'denied',
  'not_found',
  'unsupported',
  'limit',
  'failed',
] as const;
export type ProjectFailure = (typeof PROJECT_FAILURES)[number];
export const isProjectFailure: Predicate<ProjectFailure> = oneOf(PROJECT_FAILURES).is;

/** A folder that no project may share: a disk's root or system folder, the home folder, the application's own data. */
export const PROJECT_FOLDER_REFUSALS = ['root', 'home', 'tevu'] as const;
export type ProjectFolderRefusal = (typeof PROJECT_FOLDER_REFUSALS)[number];
export const isProjectFolderRefusal: Predicate<ProjectFolderRefusal> = oneOf(PROJECT_FOLDER_REFUSALS).is;

const projectId = { serverId: identifier, projectId: identifier };
const REQUEST = 'Invalid project request.';
export interface ProjectIdInput {
  serverId: string;
  projectId: string;
}
export const decodeProjectIdInput: Decoder<ProjectIdInput> = fieldDecoder(record(projectId), REQUEST);
export const decodeProjectInviteRevokeInput: Decoder<ProjectIdInput & { inviteId: string }> = fieldDecoder(
  record({ ...projectId, inviteId: identifier }),
  REQUEST,
);
/** The friend's message that holds the invite. */
export const decodeProjectInviteAcceptInput: Decoder<{ messageId: string; friendId: string }> = fieldDecoder(
  record({ messageId: identifier, friendId: identifier }),
  REQUEST,
);
const invite = record({ ...projectId, role: invitedRole, canRun: boolean, friendId: identifier });
export interface InviteToProjectInput extends TypeOf<typeof invite> {}
export const decodeInviteToProjectInput: Decoder<InviteToProjectInput> = fieldDecoder<InviteToProjectInput>(invite, REQUEST);
const accepted = record({ projectId: anyText, role: invitedRole, canRun: boolean });
export interface ProjectInviteAccepted extends TypeOf<typeof accepted> {}
export const decodeProjectInviteAccepted: Decoder<ProjectInviteAccepted> = decoder<ProjectInviteAccepted>(
  accepted,
  'Invalid project invite answer.',
);
