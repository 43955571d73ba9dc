import type { AgentCreationRequest } from '@tevu/contracts/agent-requests';
import type { AgentBackupModels, AgentModelChoice, AgentModelOption } from '@tevu/contracts/agents';
import { currentText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { agentsPort } from '../../ports.ts';
import { useServers } from '../servers/servers-context.tsx';
import { reportMarketplace } from '../usage-stats/usage-stats-port.ts';
import { useAgents } from '../workspace/agents-context.tsx';
import { useAgentActions } from './agent-actions-context.tsx';
import { type RuntimeChoice, readyAgentDraft, uniqueName } from './agent-profile-draft.ts';
import type { ReadyAgent } from './ready-agents.ts';

export const AGENT_TEMPLATE_MODEL = { provider: 'codex', model: 'gpt-6-luna' } as const satisfies AgentModelChoice;
/** Of another provider: the models of one share their usage limit. */
export const AGENT_TEMPLATE_BACKUP = { provider: 'claude', model: 'claude-sonnet-5' } as const satisfies AgentModelChoice;
const BACKUP_RETRY_MS = 1500;

export interface TemplateHost {
  readonly modelOptions: () => readonly Pick<AgentModelOption, 'provider' | 'id' | 'name' | 'defaultReasoningEffort'>[];
  readonly takenNames: () => readonly string[];
  /** Answers nothing when the window has left the server meanwhile. */
  readonly create: (request: AgentCreationRequest) => Promise<{ readonly id: string } | undefined>;
  /** Tells the person itself when it fails. */
  readonly describe: (agentId: string, profile: { title: string; starterPrompts: string[] }) => Promise<unknown>;
  readonly saveBackup: (agentId: string, backupModels: AgentBackupModels) => Promise<unknown>;
}

const reportAgentInstalled = (id: string): void => reportMarketplace({ name: 'marketplace_agent_installed', item_id: id });

export const agentTemplateAdd = (host: TemplateHost) => {
  const optionOf = ({ provider, model }: AgentModelChoice) =>
    host.modelOptions().find((option) => option.provider === provider && option.id === model);
  const primary = () => optionOf(AGENT_TEMPLATE_MODEL);
  const backup = () => primary() && optionOf(AGENT_TEMPLATE_BACKUP);
  const runtime = (): RuntimeChoice | undefined => {
    const option = primary();
    return option && { ...AGENT_TEMPLATE_MODEL, reasoningEffort: option.defaultReasoningEffort };
  };

  const saveBackup = async (agentId: string): Promise<void> => {
    const save = () => host.saveBackup(agentId, { automatic: true, order: [AGENT_TEMPLATE_BACKUP] });
    await save()
      .catch(() => new Promise((resolve) => setTimeout(resolve, BACKUP_RETRY_MS)).then(save))
      .catch(() => toast.warning(currentText().t('marketplace.hub.agents.backupFailed')));
  };

  return {
    /** Nothing where the host lacks that model, and chooses one itself. */
    runtime,
    settings: () => ({ modelLabel: primary()?.name ?? null, backupLabel: backup()?.name ?? null }),

    /** Fails only when there is no agent: whatever goes wrong after that, it stays. */
    add: async (template: ReadyAgent): Promise<{ readonly id: string } | undefined> => {
      const { name, title, purpose, avatarSeed, avatarHue, starterPrompts } = readyAgentDraft(template, null);
      const agent = await host.create({
        name: uniqueName(name, host.takenNames()),
        description: purpose,
        avatarSeed,
        avatarHue,
        initialMessage: '',
        templateId: template.id,
        ...runtime(),
      });
      if (agent) {
        await host.describe(agent.id, { title, starterPrompts: [...starterPrompts] }).catch(() => {});
        if (backup()) await saveBackup(agent.id);
      }
      reportAgentInstalled(template.id);
      return agent;
    },
  };
};

/** Adds ready agents, as they are, to the server that the window shows. */
export const createAgentTemplateAdd = () => {
  const agents = useAgents();
  const server = useServers().activeServer()!;
  return agentTemplateAdd({
    modelOptions: () => agents.modelOptions() ?? [],
    takenNames: () => agents.agentList().map(({ name }) => name),
    create: useAgentActions().createAgentInPlace,
    describe: agents.updateAgent,
    saveBackup: (agentId, backupModels) =>
      server.kind === 'remote'
        ? agentsPort().agent.updateAgentBackupModels({ agentId, backupModels }, server.id)
        : agentsPort().agent.updateAgent({ agentId, backupModels }, server.id),
  });
};
