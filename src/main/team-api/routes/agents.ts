import type { PlacedAgent } from '@tevu/contracts/agent-requests';
import { AVATAR_IMAGE_LIMITS } from '@tevu/contracts/input-limits';
import { knowsProvider } from '@tevu/contracts/team-protocol/versions';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { isValidAvatarImage } from '../../../backend/account/avatar-image.ts';
import { visibleSidebarLayout } from '../../../backend/spaces/sidebar-layouts/space-view.ts';
import type { Application } from '../../application.ts';
import type { SpaceCaller, Upload } from '../callers.ts';
import { agentNotFound, HttpError } from '../http-error.ts';
import { SentFile } from '../sent-file.ts';
import { requireAgent, type TeamApi, visibleAgentIds } from '../team-api.ts';
import { assertOwnDrafts } from './files.ts';

/** Members get their chats in pages of at most this many messages. */
const PAGE = 100;

const notInvited = () => new HttpError(400, sourceText('error.team.newAgentProviderLocalOnly'));

const readPicture = async ({ chunks: body, mimeType, size }: Upload) => {
  const tooLarge = new HttpError(413, sourceText('error.team.logoInvalid'));
  if (size !== null && size > AVATAR_IMAGE_LIMITS.storedBytes) throw tooLarge;
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of body) {
    length += chunk.length;
    if (length > AVATAR_IMAGE_LIMITS.storedBytes) throw tooLarge;
    chunks.push(chunk);
  }
  const bytes = new Uint8Array(Buffer.concat(chunks));
  if (!isValidAvatarImage(mimeType, bytes)) throw new HttpError(400, sourceText('error.team.logoInvalid'));
  return { mimeType: mimeType as 'image/png', bytes };
};

/** The agents of this host and their chats, by the same services that answer the pages. */
export const serveAgents = (api: TeamApi, application: Application): void => {
  const { services } = application;
  const { agents, agentService, conversations, providers, sidebarLayouts } = services;
  const { runtime } = providers;

  /** A write may come long after the request was let in. */
  const guard = (caller: SpaceCaller, agentId: string) => (threadId?: string) => {
    if (threadId === undefined) caller.scope.assertResource('agent', agentId);
    else caller.scope.assertExecutionThread(agentId, threadId);
    requireAgent(caller, agentId, 'chat');
  };
  const shownIn =
    ({ scope }: SpaceCaller) =>
    ({ agent, layout }: PlacedAgent): PlacedAgent => ({ agent, layout: visibleSidebarLayout(layout, scope) });
  /** Nobody makes an agent that their own program would not show. */
  const requireKnownProvider = ({ version }: SpaceCaller, provider: string | undefined): void => {
    if (!knowsProvider(version, provider ?? runtime.preferredProvider())) throw notInvited();
  };

  api.serve('agents', {
    all: (caller) => {
      const ids = visibleAgentIds(caller);
      return agentService.listAgents().filter(({ id }) => ids.has(id));
    },
    conversationReads: (caller) => agentService.listConversationReads(visibleAgentIds(caller), caller),
    create: (request, caller) => {
      requireKnownProvider(caller, request.provider);
      return agentService.createAgent(request, caller.scope);
    },
    status: () => runtime.status(),
    usage: () => ({ limits: runtime.usage.current.limits.filter(({ accountId }) => accountId === undefined) }),
    models: () => runtime.models.read,
    analytics: (request) => conversations.usage.readHost(request),
  });

  api.serve('profile', {
    generate: (request, caller) => {
      if (request.agentId !== undefined) requireAgent(caller, request.agentId, 'manage');
      return agentService.generateProfile(request, sidebarLayouts.forScope(caller.scope).snapshot.sections);
    },
    save: (request, caller) => {
      if (request.agentId !== undefined) requireAgent(caller, request.agentId, 'manage');
      else requireKnownProvider(caller, request.provider);
      return Effect.map(agentService.saveProfile(request, caller.scope), shownIn(caller));
    },
  });

  api.serve('agent', {
    one: (change, caller) => {
      if (change.provider !== undefined) requireKnownProvider(caller, change.provider);
      return agentService.updateAgent(change, {
        assertWritable: () => requireAgent(caller, change.agentId, 'manage'),
        refuseWhileBusy: true,
      });
    },
    delete: ({ agentId }) => agentService.deleteAgent(agentId),
    duplicate: ({ agentId }, caller) => Effect.map(agentService.duplicateAgent(agentId, caller.scope), shownIn(caller)),
    avatar: ({ agentId }) => {
      const picture = agents.avatars.resolve(agentId);
      if (picture === null) throw agentNotFound();
      return SentFile.at({ path: picture.path, mimeType: picture.mimeType, name: agentId });
    },
    setAvatar: async ({ agentId }, { upload }) => agents.avatars.set(agentId, await readPicture(upload)),
    removeAvatar: ({ agentId }) => agents.avatars.set(agentId, null),

    conversationPage: ({ limit = PAGE, ...request }, caller) =>
      agentService.readConversationPage({ ...request, limit: Math.min(limit, PAGE) }, caller),
    queue: ({ agentId }) => agentService.listQueue(agentId),
    usage: () => ({ limits: runtime.usage.current.limits.filter(({ accountId }) => accountId === undefined) }),
    analytics: (request) => conversations.usage.read(request),
    messages: (message, caller) => {
      assertOwnDrafts(application, caller, message.attachmentDraftIds);
      return agentService.sendMessage(message, { caller, typedInWindow: true, assertWritable: guard(caller, message.agentId) });
    },
    interrupt: (turn) => agentService.interrupt(turn),
    reaction: (change) => agentService.setMessageReaction(change),
    acknowledgeFailure: (turn) => agentService.acknowledgeFailedTurn(turn),
  });

  api.serve('conversation', {
    read: (mark, caller) => agentService.markConversationRead(mark, caller),
    unread: ({ agentId }, caller) => agentService.markConversationUnread(agentId, caller),
  });

  api.serve('queue', {
    cancel: (message) => agentService.cancelQueuedMessage(message),
    steer: (message, caller) => agentService.steerQueuedMessage(message, guard(caller, message.agentId)),
    update: (message, caller) => {
      assertOwnDrafts(application, caller, message.attachmentDraftIds);
      return agentService.updateQueuedMessage(message, guard(caller, message.agentId));
    },
    reorder: (order, caller) => agentService.reorderQueue(order, guard(caller, order.agentId)),
    edit: (edit, caller) => {
      if ('attachmentDraftIds' in edit) assertOwnDrafts(application, caller, edit.attachmentDraftIds);
      return agentService.editQueuedMessage(edit, guard(caller, edit.agentId));
    },
  });

  const asking = ({ requestId }: { readonly requestId: string | number }) => {
    const agentId = agentService.agentIdForRequest(requestId);
    return agentId === null ? null : [agentId];
  };
  api.serve('respond', {
    prompt: { agentsOf: asking, handle: (response, caller) => agentService.respondToPrompt(response, caller) },
    approval: { agentsOf: asking, handle: (response, caller) => agentService.respondToApproval(response, caller) },
    readApproval: { agentsOf: asking, handle: ({ requestId }) => agentService.readApproval(requestId) },
  });

  api.serve('sidebarLayout', {
    read: ({ scope }) => visibleSidebarLayout(sidebarLayouts.forScope(scope).snapshot, scope),
    mutate: (action, caller) => {
      const { scope } = caller;
      for (const key of ['agentId', 'beforeAgentId'] as const) {
        const chatId = key in action ? action[key as keyof typeof action] : null;
        if (typeof chatId === 'string' && !scope.owns('channel', chatId)) requireAgent(caller, chatId, 'view');
      }
      const layouts = sidebarLayouts.forScope(scope);
      return Effect.map(layouts.mutate(action, sidebarLayouts.chatIdsOf(scope)), (layout) => visibleSidebarLayout(layout, scope));
    },
  });
};
