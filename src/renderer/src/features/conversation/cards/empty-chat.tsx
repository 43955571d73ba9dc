/*
 * Draws the start of a chat: pictures of the agents, the name and short description of this one,
 * and a row of starters. A press runs begin, which only fills and focuses the composer and sends
 * nothing. The agent's starterPrompts serve as both label and words; when that list is empty,
 * STARTERS takes its place with translated texts.
 */
import { OrbitIllustration } from '@tevu/ui/features/cards/orbit-illustration.tsx';
import { FileTextIcon, ListTodoIcon, MessageCircleIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import { useComposers } from '../../composer/composers-context.tsx';
import { useServers } from '../../servers/servers-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { agentChat } from '../model/chat-target.ts';
import { ChatStarterCard } from './empty/chat-starter-card.tsx';
import './empty/empty-chat.css';
import { emptyChatDescription } from './empty/empty-chat-description.ts';

/**
 * The name is part of the text keys: 'plan' reads chat.empty.plan.label for the button and
 * chat.empty.plan.words for the composer, so a new entry needs both texts.
 */
const STARTERS = [
  { name: 'ask', icon: MessageCircleIcon },
  { name: 'plan', icon: ListTodoIcon },
  { name: 'file', icon: FileTextIcon },
] as const;

/**
 * A chat in which nobody has said anything. What it offers, if possible the agent's own first messages, goes into the composer,
 * for the person to go on.
 */
export const EmptyChat = (props: { agentId: string }) => {
  const { t } = useText();
  const composers = useComposers();
  const { agentList, agentOf } = useAgents();
  // Read once at set-up, when a server must already be active; the agent id is read at each press
  // instead.
  const serverId = useServers().activeServerId()!;
  const begin = (words: string): void => {
    const target = agentChat(serverId, props.agentId);
    composers.insertText(target, words);
    composers.focusComposer(target);
  };
  // This agent's picture leads the list, and the filter keeps it from appearing a second time
  // among the others.
  return (
    <Show when={agentOf(props.agentId)}>
      {(agent) => (
        <div class="agent-chat-empty">
          <OrbitIllustration
            sigils={[agent(), ...agentList().filter(({ id }) => id !== props.agentId)].map((one) => ({
              seed: one.avatarSeed,
              hue: one.avatarHue ?? undefined,
              url: one.avatarUrl ?? undefined,
            }))}
          />
          <h3 class="agent-chat-empty-title">{agent().name}</h3>
          <p class="agent-chat-empty-description">{emptyChatDescription(agent().description)}</p>
          <div class="agent-chat-empty-starters">
            <For
              each={agent().starterPrompts}
              fallback={
                <For each={STARTERS}>
                  {({ name, icon }) => (
                    <ChatStarterCard
                      icon={icon}
                      label={t(`chat.empty.${name}.label`)}
                      onClick={() => begin(t(`chat.empty.${name}.words`))}
                    />
                  )}
                </For>
              }
            >
              {(prompt) => <ChatStarterCard icon={MessageCircleIcon} label={prompt} onClick={() => begin(prompt)} />}
            </For>
          </div>
        </div>
      )}
    </Show>
  );
};
