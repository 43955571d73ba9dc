import type { TeamRealtimeEvent } from '@tevu/contracts/team-events';
import { encodeClientEvent } from '@tevu/contracts/team-protocol/client-events';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import { expect, test } from 'vitest';
import { temporaryHost } from './testing/temporary-host.ts';

const { direct, team } = TEAM_API_ROUTES;

test('members see who is there and writes, and write to each other', async () => {
  const host = await temporaryHost();
  const { id: agentId } = await host.createAgent('Ada');
  const [ben, cat] = [await host.join('ben'), await host.join('cat')];
  const [onDesk, onPhone, other] = [await ben.listen(), await ben.listen(), await cat.listen()];
  const shown: TeamRealtimeEvent[] = [];
  const { teamPeople } = host.application.services;
  teamPeople.subscribe((event) => shown.push(event));
  const presentTo = async (client: typeof cat) =>
    Object.fromEntries(
      (await client.call(team.presence)).members.map(({ name, online, typingAgentId, username }) => [
        name ?? username,
        [online, typingAgentId],
      ]),
    );
  const typing = (events: readonly string[]) =>
    events
      .map((event) => JSON.parse(event))
      .filter(({ type }) => type === 'team-direct-typing')
      .map((event) => event.typing);

  onDesk.socket.send(encodeClientEvent({ type: 'team-typing', agentId, typing: true }));
  await expect.poll(() => presentTo(cat)).toMatchObject({ ben: [true, agentId], cat: [true, null] });
  expect(Object.values(await presentTo(cat)).filter(([online]) => online)).toHaveLength(3);

  const notice = (typing: boolean) => encodeClientEvent({ type: 'team-direct-typing', recipientMemberId: cat.memberId, typing });
  onDesk.socket.send(notice(true));
  await expect.poll(() => typing(other.events)).toEqual([true]);
  const heard = onPhone.events.length;
  onPhone.socket.send(notice(true));
  onPhone.socket.send(encodeClientEvent({ type: 'runtime-snapshot-request' }));
  await expect.poll(() => onPhone.events.slice(heard).join()).toContain('runtime-snapshot');
  onDesk.socket.send(notice(false));
  onDesk.socket.close();
  await onDesk.closed;
  expect(typing(other.events)).toEqual([true]);
  onPhone.socket.close();
  await expect.poll(() => typing(other.events)).toEqual([true, false]);

  const message = { memberId: cat.memberId, text: 'Lunch?', clientMessageId: 'one' };
  const sent = await ben.call(direct.messages, message);
  expect(await ben.call(direct.messages, { ...message, text: 'Again' })).toEqual(sent);
  await expect.poll(() => other.events.join()).toContain('Lunch?');
  expect(await cat.call(direct.threads)).toMatchObject([{ otherMemberId: ben.memberId, unreadCount: 1 }]);
  expect(await cat.call(direct.page, { memberId: ben.memberId, anchor: { type: 'latest' }, limit: 50 })).toMatchObject({
    messages: [sent],
  });
  const mark = { memberId: ben.memberId, throughSequence: sent.sequence };
  expect(await cat.call(direct.read, mark)).toMatchObject({ unreadCount: 0 });
  // What two others write to each other concerns nobody at the host.
  expect(shown.some(({ type }) => type === 'team-direct-message')).toBe(false);
  await ben.call(direct.messages, { ...message, memberId: teamPeople.ownDevice.memberId, clientMessageId: 'two' });
  expect(shown.at(-1)).toMatchObject({ type: 'team-direct-message', message: { text: 'Lunch?' } });

  await expect(ben.call(direct.messages, { ...message, memberId: ben.memberId })).rejects.toMatchObject({ status: 400 });
  await expect(ben.call(direct.messages, { ...message, memberId: 'nobody' })).rejects.toMatchObject({ status: 404 });
});
