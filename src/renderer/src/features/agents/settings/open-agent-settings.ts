import { agentChat, chatKey } from '../../conversation/model/chat-target.ts';
import { rightPanelOf } from '../../conversation/panel/right-panel.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { useNavigation } from '../../workspace/navigation-context.tsx';

/** Answers what opens an agent's chat with its settings beside it. */
export const useOpenAgentSettings = (): ((agentId: string) => void) => {
  const { selectAgent } = useNavigation();
  const serverId = useServers().activeServerId()!;
  return (agentId) => {
    selectAgent(agentId);
    rightPanelOf(chatKey(agentChat(serverId, agentId))).setActiveRightPanel('settings');
  };
};
