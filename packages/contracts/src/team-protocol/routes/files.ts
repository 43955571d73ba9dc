import { decodeAttachment } from '../../attachment-imports.ts';
import { type Decoder, decoder, filled, identifier, record, text } from '../../decoder-kit.ts';
import { decodeWorkspaceDirectory, parseListWorkspaceDirectory } from '../../file-requests.ts';
import { INPUT_LIMITS } from '../../input-limits.ts';
import { done, download } from './bodies.ts';
import { family, get, members, onAgent, post, postFile, queryFields, remove } from './route.ts';

const named: Decoder<{ name: string }> = decoder(record({ name: text(INPUT_LIMITS.attachmentName, 1) }), 'Invalid attachment.');
const attachment: Decoder<{ attachmentId: string }> = decoder(record({ attachmentId: identifier }), 'Invalid attachment.');
const path = filled(INPUT_LIMITS.path);
const sharedFile: Decoder<{ path: string }> = decoder(record({ path }), 'Invalid file.');
const workspaceFile: Decoder<{ agentId: string; path: string }> = decoder(record({ agentId: identifier, path }), 'Invalid file.');

export const attachmentsRoutes = family(
  { base: '/v1/attachments', space: true },
  {
    /** The name goes in the address, the type of the file in its header. */
    upload: postFile(
      members,
      {
        request: named,
        answer: decodeAttachment,
        query: queryFields({ name: 'name' }),
        released: { answer: 'attachment' },
      },
      { path: '', status: 201 },
    ),
    download: get(members, { request: attachment, answer: download }, { path: '/{attachmentId}' }),
    discard: remove(members, { request: attachment, answer: done, released: {} }, { path: '/{attachmentId}' }),
  },
);

export const filesRoutes = family(
  { base: '/v1', space: false },
  {
    shared: get(
      members,
      { request: sharedFile, answer: download, query: queryFields({ path: 'path' }) },
      { path: '/shared-files' },
    ),
    workspace: get(
      onAgent('view'),
      { request: workspaceFile, answer: download, query: queryFields({ agentId: 'botId', path: 'path' }) },
      { path: '/workspace-files' },
    ),
  },
);

export const workspaceDirectoryRoutes = family(
  {
    base: '/v1/workspace-directory',
    capability: 'workspace-directory-v1',
    unsupported: 'error.team.workspaceDirectoryUnsupported',
    space: true,
  },
  { list: post(onAgent('view'), { request: parseListWorkspaceDirectory, answer: decodeWorkspaceDirectory }) },
);
