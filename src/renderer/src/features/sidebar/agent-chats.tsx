/*
 * Turns the agents of the workspace into chat entries for a list that also holds other kinds of
 * chat. An entry is created once per agent and reads its changing parts through getters, from the
 * agent states, the latest answers and the unread replies. Its face and line are functions, so the
 * list decides where to draw them. The line picks its text by the agent's state and falls back to
 * the last answer, the preview or the title.
 */
import { SidebarWaitIcon } from '@tevu/ui/features/agent-state/agent-indicator.tsx';
import { localizedWaitDetail, sidebarAgentStateLabel } from '@tevu/ui/features/agent-state/agent-state.ts';
import { AgentStateAvatar } from '@tevu/ui/features/agent-state/agent-state-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type Accessor, Match, mapArray, Switch } from 'solid-js';
import { useConversation } from '../conversation/conversation-context.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { agentChat } from '../conversation/model/chat-target.ts';
import { useTurns } from '../conversation/turns-context.tsx';
import { useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import { useAgentStates } from './agent-states-context.tsx';

/** What the agent needs, does or waits for, else what was said last. */
const AgentLine = (props: { readonly agent: AgentProfile }) => {
  const text = useText();
  const { turnProgress } = useTurns();
  const { agentState, latestAnswers } = useAgentStates();
  const { errorsOf } = useUiErrors();
  // Needs an active server when the line is created. The id is read once, so a line that is
  // already there does not follow a change of server.
  const serverId = useServers().activeServerId()!;
  const state = () => agentState(props.agent.id);
  // The last error in the list gives the text; an empty list gives undefined, and the line then
  // shows the general label.
  const failure = (): string | undefined => errorsOf(agentChat(serverId, props.agent.id)).at(-1)?.message;
  // Only a missing answer falls back to the agent's preview. An answer with empty text stays empty
  // here, and the Switch fallback then shows the title.
  const preview = (): string => latestAnswers[props.agent.id]?.text ?? props.agent.preview;
  const label = () => state() && sidebarAgentStateLabel(state()!, text);
  // Returns the waiting state itself instead of true, so that Match hands it to its child already
  // narrowed, with reason and detail.
  const wait = () => {
    const current = state();
    return current?.kind === 'waiting' && current;
  };
  return (
    <Switch fallback={preview() || props.agent.title}>
      <Match when={wait()}>
        {(current) => (
          <>
            <SidebarWaitIcon reason={current().reason} />
            <span class="sidebar-cut">
              {current().detail ? localizedWaitDetail(current().detail!, text.sourceText) : label()}
            </span>
          </>
        )}
      </Match>
      <Match when={state()?.kind === 'working'}>{turnProgress[props.agent.id]?.detail || label()}</Match>
      <Match when={state()?.kind === 'failed'}>{failure() ?? label()}</Match>
      <Match when={state()?.kind === 'limited' || state()?.kind === 'routine'}>{label()}</Match>
    </Switch>
  );
};

/** The agents of the shown space, as chats among others. */
export const createAgentChats = (): Accessor<readonly ListedChat[]> => {
  const { agentList, userHiddenAgentIds } = useAgents();
  const { agentState, latestAnswers } = useAgentStates();
  const { unreadReplies } = useConversation();
  // mapArray runs this once for an agent object and keeps the entry while that object stays in the
  // list, so entries keep their identity when other agents come or go.
  return mapArray(agentList, (agent): ListedChat => {
    const { id } = agent;
    const isHidden = (): boolean => userHiddenAgentIds().has(id);
    return {
      kind: 'agent',
      id,
      // Getters read their source at the moment of use, inside whatever is tracking. Plain fields
      // would hold the values of the first run.
      get name() {
        return agent.name;
      },
      get title() {
        return agent.title;
      },
      get state() {
        return agentState(id);
      },
      get unread() {
        return unreadReplies[id];
      },
      // Null stands for an agent without a known answer.
      get at() {
        return latestAnswers[id]?.createdAt ?? null;
      },
      get isMuted() {
        return !agent.notifications;
      },
      get isHidden() {
        return isHidden();
      },
      face: () => <AgentStateAvatar agent={agent} state={agentState(id)} mood={isHidden() ? 'asleep' : undefined} live />,
      line: () => <AgentLine agent={agent} />,
    };
  });
};
