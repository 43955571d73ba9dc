import { constants } from 'node:fs';
import { type FileHandle, open, readdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import {
  WORKSPACE_DIRECTORY_ENTRIES,
  type WorkspaceDirectory,
  type WorkspaceDirectoryEntry,
} from '@tevu/contracts/ipc-attachments';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import type { ThreadFiles } from '../agent/turn-steps/touched-paths.ts';
import { isMissingFileError } from '../core/atomic-files.ts';
import { causeHelpers } from '../core/effect-boundary.ts';
import { AttachmentFailure } from './attachment-files.ts';
import { isWithin, namesOtherComputer, realPlace } from './paths.ts';
import { resolveWorkspaceFile, sharedPathFromInput, type WorkspaceFile, type WorkspaceLookup } from './workspace-paths.ts';

const { io } = causeHelpers(AttachmentFailure);

interface FileAgent {
  readonly id: string;
  readonly threadId: string | null;
  readonly workspacePath: string;
}
export interface AgentFilesOptions {
  readonly agents: { list(): readonly FileAgent[] };
  /** The folder that all agents share. */
  readonly sharedRoot: string;
  readonly touched: Pick<ThreadFiles, 'paths'>;
}

export interface FoundFile {
  /** With every link followed. */
  readonly path: string;
  readonly name: string;
  readonly size: number;
}
interface WorkspaceFileFacts {
  readonly insideWorkspace: boolean;
  /** The agent may read it by itself, or has worked on it. */
  readonly isKnown: boolean;
}
export interface OpenedFile {
  readonly file: FileHandle;
  readonly path: string;
  readonly name: string;
  readonly size: number;
}

/** Paths of a listing are relative to the workspace: members of a team must not see where things lie on the host. */
const ROOT = '.';
const shownPath = (workspaceRoot: string, path: string): string => {
  const way = relative(workspaceRoot, path).replaceAll(sep, '/');
  return way === '' ? ROOT : `${ROOT}/${way}`;
};

/** The files that agents name by path: in their workspaces, and in the folder that they share. */
export class AgentFiles {
  readonly #options: AgentFilesOptions;

  constructor(options: AgentFilesOptions) {
    this.#options = options;
  }

  /** A file for the person at this computer, who may also open what lies elsewhere. */
  workspaceFile(agentId: string, path: string): Effect.Effect<FoundFile & WorkspaceFileFacts, AttachmentFailure> {
    return io(async () => {
      const { resolvedPath, insideWorkspace, metadata } = await this.#resolve(agentId, path, { allowOutside: true });
      if (!metadata.isFile()) throw new Error(sourceText('error.attachment.unavailable'));
      const touched = this.#options.touched.paths(this.#agent(agentId).threadId);
      return {
        path: resolvedPath,
        name: basename(resolvedPath),
        size: metadata.size,
        insideWorkspace,
        isKnown: this.pathWithinReach(agentId, resolvedPath) || touched.some((path) => realPlace(path) === resolvedPath),
      };
    });
  }

  workspaceDirectory(agentId: string, path: string): Effect.Effect<WorkspaceDirectory, AttachmentFailure> {
    return io(async () => {
      const { workspaceRoot, resolvedPath } = await this.#resolve(agentId, path.trim() || ROOT, { allowRoot: true });
      const found = await readdir(resolvedPath, { withFileTypes: true });
      const sorted = found.sort((one, other) => one.name.localeCompare(other.name, 'en', { numeric: true }));
      const entries = await Promise.all(
        sorted.slice(0, WORKSPACE_DIRECTORY_ENTRIES).map(({ name }) => entryOf(workspaceRoot, join(resolvedPath, name))),
      );
      return {
        name: basename(resolvedPath),
        path: shownPath(workspaceRoot, resolvedPath),
        root: ROOT,
        parentPath: resolvedPath === workspaceRoot ? null : shownPath(workspaceRoot, dirname(resolvedPath)),
        entries: entries.filter((entry) => entry !== null),
        truncated: found.length > entries.length,
      };
    });
  }

  sharedFile(inputPath: string): Effect.Effect<FoundFile, AttachmentFailure> {
    return io(async () => {
      const { file, ...found } = await this.#openShared(inputPath);
      await file.close();
      return found;
    });
  }

  /** Whoever gets the file closes it. */
  openShared(inputPath: string): Effect.Effect<OpenedFile, AttachmentFailure> {
    return io(() => this.#openShared(inputPath));
  }

  /** Opens a file that the agent may hand on. Whoever gets it closes it. */
  openForAgent(agentId: string, path: string): Effect.Effect<OpenedFile, AttachmentFailure> {
    return io(async () => {
      const { workspacePath } = this.#agent(agentId);
      try {
        const { resolvedPath } = await this.#resolve(agentId, path);
        return await openWithin(workspacePath, resolvedPath);
      } catch (failure) {
        return await this.#openShared(path).catch(() => Promise.reject(failure));
      }
    });
  }

  /** Whether the path lies in the agent's workspace or in the shared folder. A file that is still to come counts by its folder. */
  pathWithinReach(agentId: string, path: string): boolean {
    const agent = this.#options.agents.list().find(({ id }) => id === agentId);
    const folders = [...(agent ? [agent.workspacePath] : []), this.#options.sharedRoot];
    if (namesOtherComputer(path, ...folders)) return false;
    const place = realPlace(resolve(path));
    const reach = folders.flatMap((folder) => realPlace(folder) ?? []);
    return place !== null && reach.some((root) => root === place || isWithin(root, place));
  }

  #agent(agentId: string): FileAgent {
    const agent = this.#options.agents.list().find(({ id }) => id === agentId);
    if (agent === undefined) throw new Error(sourceText('error.agent.unknown', { id: agentId }));
    return agent;
  }

  #resolve(agentId: string, path: string, lookup: WorkspaceLookup = {}): Promise<WorkspaceFile> {
    const agent = this.#agent(agentId);
    return resolveWorkspaceFile(agent, path, { fileHistory: this.#options.touched.paths(agent.threadId), ...lookup });
  }

  async #openShared(inputPath: string): Promise<OpenedFile> {
    const { sharedRoot } = this.#options;
    try {
      const path = sharedPathFromInput(sharedRoot, inputPath);
      if (namesOtherComputer(path, sharedRoot)) throw new Error(sourceText('error.attachment.unavailable'));
      return await openWithin(sharedRoot, path);
    } catch (failure) {
      throw isMissingFileError(failure) ? new Error(sourceText('error.attachment.unavailable')) : failure;
    }
  }
}

/** Null for what is neither a file nor a folder of the workspace, such as a link that leads out of it. */
const entryOf = async (workspaceRoot: string, path: string): Promise<WorkspaceDirectoryEntry | null> => {
  try {
    const [details, place] = await Promise.all([stat(path), realpath(path)]);
    const isDirectory = details.isDirectory();
    if (!isWithin(workspaceRoot, place) || !(isDirectory || details.isFile())) return null;
    return {
      kind: isDirectory ? 'directory' : 'file',
      name: basename(path),
      path: shownPath(workspaceRoot, path),
      size: isDirectory ? 0 : details.size,
      modifiedAt: details.mtimeMs,
    };
  } catch {
    return null;
  }
};

/**
 * Opens a file that lies in the folder. A link could be put in its way between a check and the opening, so the check comes
 * last: the file that is open must be the one that the path leads to within the folder.
 */
const openWithin = async (folder: string, path: string): Promise<OpenedFile> => {
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const [root, place, opened] = await Promise.all([realpath(folder), realpath(path), file.stat({ bigint: true })]);
    const found = await stat(place, { bigint: true });
    const isSame = found.ino === opened.ino && found.dev === opened.dev;
    if (!opened.isFile() || !isSame || !isWithin(root, place)) throw new Error(sourceText('error.attachment.unavailable'));
    return { file, path: place, name: basename(place), size: Number(opened.size) };
  } catch (failure) {
    await file.close();
    throw failure;
  }
};
