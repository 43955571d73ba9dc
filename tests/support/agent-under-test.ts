import { randomUUID } from 'node:crypto';
import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { SendMessageInput } from '@tevu/contracts/queue';
import type { ApplicationUnderTest } from './application.ts';

type AgentMember = BridgeObject['agent'];
type Methods = {
  [Name in keyof AgentMember]: AgentMember[Name] extends (...values: infer Values) => Promise<infer Answer>
    ? [Values, Answer]
    : never;
};

declare const tevu: BridgeObject;
declare const heard: AgentEvent[];

/** Asks the running application what its pages ask on `tevu.agent`. */
export const askAgents = async <Name extends keyof AgentMember>(
  { page }: ApplicationUnderTest,
  name: Name,
  ...values: Methods[Name][0]
): Promise<Methods[Name][1]> => {
  const key = `asked ${randomUUID()}`;
  const answer = page.evaluate(
    ([kept, method, given]) => {
      const asked = (tevu.agent as unknown as Record<string, (...all: unknown[]) => unknown>)[method]?.(...given);
      Object.assign(globalThis, { [kept]: asked });
      return asked;
    },
    [key, name as string, values as unknown[]] as const,
  ) as Promise<Methods[Name][1]>;
  // The browser now and then loses a promise for which only it waits, just when it has been kept.
  return answer.catch((failure: Error) => {
    if (!failure.message.includes('garbage collected')) throw failure;
    return page.evaluate((kept) => (globalThis as Record<string, unknown>)[kept], key) as Promise<Methods[Name][1]>;
  });
};

/** An agent of a running application, as a page has it. */
export class AgentUnderTest {
  readonly id: string;
  readonly #application: ApplicationUnderTest;

  constructor(application: ApplicationUnderTest, id: string) {
    this.#application = application;
    this.id = id;
  }

  static async create(application: ApplicationUnderTest, name: string): Promise<AgentUnderTest> {
    const face = { avatarSeed: 'fox', avatarHue: null };
    const { id } = await askAgents(application, 'createAgent', { name, description: '', initialMessage: '', ...face });
    return new AgentUnderTest(application, id);
  }

  /** Answers the id of the delivery, which is also that of the message in the chat. */
  async send(text: string, more: Partial<SendMessageInput> = {}): Promise<string> {
    const { deliveries } = await askAgents(this.#application, 'sendMessage', { agentId: this.id, text, ...more });
    return deliveries[0]!.id;
  }

  async messages(): Promise<ConversationMessage[]> {
    const page = await askAgents(this.#application, 'readConversationPage', { agentId: this.id, limit: 200 });
    return page.messages;
  }

  /** The texts of the chat, oldest first. */
  async texts(): Promise<string[]> {
    const messages = await this.messages();
    return messages.map(({ text }) => text);
  }
}

/** From now on the main window keeps what it hears of the agents. */
export const listen = (application: ApplicationUnderTest): Promise<void> =>
  application.page.evaluate(() => {
    const events: AgentEvent[] = [];
    Object.assign(globalThis, { heard: events });
    tevu.agent.onEvent((event) => events.push(event));
  });

export const heardEvents = async <Type extends AgentEvent['type']>(
  application: ApplicationUnderTest,
  type: Type,
): Promise<AgentEventOf<Type>[]> => {
  const events = await application.page.evaluate(() => heard);
  return events.filter((event): event is AgentEventOf<Type> => event.type === type);
};
