import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { Page } from '@tevu/shell/page';
import { expect, test } from 'vitest';
import { face } from '../../backend/agent/roster/testing/temporary-agents.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { localCapability } from '../../backend/spaces/principal.ts';
import { SpaceAdministration } from '../../backend/spaces/space-administration.ts';
import { noSpaceWork } from '../../backend/spaces/space-work.ts';
import { freshApplication } from '../testing/fresh-application.ts';
import { AgentEventForwarder } from './agent-event-forwarder.ts';
import { ChatEvents } from './page-agent-events.ts';

test('each window hears of the agents in its own space only', async () => {
  const { events, pages, services } = await freshApplication();
  const { agents, database, shownSpaces, spaces } = services;
  const administration = new SpaceAdministration({ database, spaces, work: noSpaceWork });
  const garden = administration.create(localCapability, { name: 'Garden', operationId: 'one' });
  const space = spaces.capture(localCapability, garden.id).writeScope;
  const ann = await runCauseEffect(agents.workspaces.create({ name: 'Ann', ...face }));
  const ben = await runCauseEffect(agents.workspaces.create({ name: 'Ben', ...face }, { space }));

  const open = (ownAgentId?: string): AgentEvent[] => {
    const heard: AgentEvent[] = [];
    const page = {
      emit: (_channel: string, { event }: { event: AgentEvent }) => heard.push(event),
      onClosed: () => {},
      onCrashed: () => {},
      onException: () => {},
    };
    const ownChat = ownAgentId === undefined ? undefined : { serverId: 'local', agentId: ownAgentId };
    pages.add(page as unknown as Page, ownAgentId === undefined ? ['main'] : [], ownChat);
    return heard;
  };
  const windows = { main: open(), ann: open(ann.id), ben: open(ben.id) };
  const forwarder = new AgentEventForwarder({ events, pages, shownSpaces, chats: new ChatEvents(() => null) });
  const about = (agentId: string) => ({ type: 'memories-changed', agentId }) as const;
  forwarder.forward(about(ann.id));
  forwarder.forward(about(ben.id));
  forwarder.forward({ type: 'vault-changed' });
  const [ofAnn, ofBen] = [ann, ben].map(({ id }) => [about(id), { type: 'vault-changed' }]);
  expect(windows).toEqual({ main: ofAnn, ann: ofAnn, ben: ofBen });
});
