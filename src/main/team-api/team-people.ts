import type { DirectMessage, DirectMessageRequest } from '@tevu/contracts/direct-messages';
import type { TeamRealtimeEvent } from '@tevu/contracts/team-events';
import type { TeamPresenceSnapshot } from '@tevu/contracts/team-members';
import { refuse } from '../../backend/team/host/refusals.ts';
import type { TeamChatStore } from '../../backend/team/host/team-chat.ts';
import type { TeamStore } from '../../backend/team/host/team-store.ts';
import type { Device, EventConnections } from './event-connections.ts';
import { TypingNotices } from './typing-notices.ts';

export interface TeamPeopleOptions {
  readonly team: TeamStore;
  readonly chat: TeamChatStore;
  readonly connections: EventConnections;
  /** While members can reach the host, its owner is there. */
  readonly isServing: () => boolean;
  /** Whether everybody may learn in which chat somebody writes. */
  readonly showsTyping: () => boolean;
  readonly mayChat: (memberId: string, agentId: string) => boolean;
}

/** Who of the team is there, to whom they write, and what they write to each other. */
export class TeamPeople {
  readonly #options: TeamPeopleOptions;
  readonly #listeners = new Set<(event: TeamRealtimeEvent) => void>();
  readonly #inChats = new TypingNotices<Device>(() => this.refresh());
  readonly #toMembers = new TypingNotices<Device>((device, before, now) => {
    if (before !== null && !this.#toMembers.isAlsoOn(device, before)) this.#tellTyping(device.memberId, before, false);
    if (now !== null && !this.#toMembers.isAlsoOn(device, now)) this.#tellTyping(device.memberId, now, true);
  });
  /** The windows of this computer. */
  #ownDevice: Device | null = null;

  constructor(options: TeamPeopleOptions) {
    this.#options = options;
    options.connections.follow({
      came: () => this.refresh(),
      left: (device) => {
        this.#inChats.set(device, null);
        this.#toMembers.set(device, null);
        this.refresh();
      },
      typed: (device, event) => {
        if (event.type === 'team-typing') this.setTyping(device, event.typing ? event.agentId : null);
        else this.setDirectTyping(device, event.typing ? event.recipientMemberId : null);
      },
    });
  }

  /** Hears what the pages of this computer show: who is there, and what concerns its owner. */
  subscribe(listener: (event: TeamRealtimeEvent) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
  #publish(event: TeamRealtimeEvent): void {
    for (const listener of this.#listeners) listener(event);
  }

  /** The owner at this computer. */
  get ownDevice(): Device {
    const memberId = this.#options.team.members.ownerId;
    if (memberId === null) throw refuse('missing', 'error.team.notConfigured');
    if (this.#ownDevice?.memberId !== memberId) this.#ownDevice = { memberId };
    return this.#ownDevice;
  }

  get presence(): TeamPresenceSnapshot {
    const { connections, isServing, showsTyping, team } = this.#options;
    const present = connections.presentMemberIds;
    const typing = showsTyping();
    return {
      serverId: team.identity.current?.serverId ?? null,
      members: team.members.list().map((member) => ({
        ...member,
        online: present.has(member.id) || (member.role === 'owner' && isServing()),
        typingAgentId: typing ? this.#inChats.targetOf(member.id) : null,
      })),
      updatedAt: new Date().toISOString(),
    };
  }

  refresh(): void {
    const event = { type: 'team-presence', snapshot: this.presence } as const;
    this.#options.connections.tell(event);
    this.#publish(event);
  }

  setTyping(device: Device, agentId: string | null): void {
    this.#inChats.set(device, agentId !== null && this.#options.mayChat(device.memberId, agentId) ? agentId : null);
  }

  setDirectTyping(device: Device, memberId: string | null): void {
    const isSomebody = memberId !== null && memberId !== device.memberId && this.#options.team.members.find(memberId) !== null;
    this.#toMembers.set(device, isSomebody ? memberId : null);
  }

  #tellTyping(senderMemberId: string, recipientMemberId: string, typing: boolean): void {
    this.#tellPair({ type: 'team-direct-typing', senderMemberId, recipientMemberId, typing }, [
      senderMemberId,
      recipientMemberId,
    ]);
  }

  #tellPair(event: TeamRealtimeEvent, memberIds: readonly string[]): void {
    const { connections, team } = this.#options;
    connections.tell(event, (memberId) => memberIds.includes(memberId));
    if (memberIds.some((memberId) => memberId === team.members.ownerId)) this.#publish(event);
  }

  sendDirectMessage(senderMemberId: string, { clientMessageId, memberId, text }: DirectMessageRequest): DirectMessage {
    const { chat, team } = this.#options;
    const isActive = (id: string) => team.members.find(id)?.disabled === false;
    if (memberId === senderMemberId) throw refuse('invalid', 'error.team.directMessageSelf');
    if (!isActive(senderMemberId)) throw refuse('forbidden', 'error.host.teamAccessUnavailable');
    if (!isActive(memberId)) throw refuse('missing', 'error.team.directRecipientUnavailable');
    const message = chat.sendMessage({ clientMessageId, senderMemberId, recipientMemberId: memberId, text });
    const memberIds = [senderMemberId, memberId];
    this.#tellPair({ type: 'team-direct-message', message, memberIds }, memberIds);
    return message;
  }
}
