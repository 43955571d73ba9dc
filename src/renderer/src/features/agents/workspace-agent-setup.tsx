import { AgentAvatar, type AvatarMood } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, Match, onCleanup, Show, Switch } from 'solid-js';
import { providersPort } from '../../ports.ts';
import { useSidebar } from '../sidebar/sidebar-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useSpaces } from '../workspace/spaces-context.tsx';
import { keptEffort } from './picker/picker-models.ts';
import { ProviderModelPicker } from './picker/provider-model-picker.tsx';
import { AgentPrograms } from './programs/agent-programs.tsx';
import { needsSignIn, offeredPrograms, programName } from './programs/program-guide.ts';
import { AgentDraftingOutline } from './setup/agent-drafting-outline.tsx';
import { createAgentMaking } from './setup/agent-making.ts';
import { AgentPromptStep } from './setup/agent-prompt-step.tsx';
import { FirstAgentSetup } from './setup/first-agent-setup.tsx';
import { SetupFailure } from './setup/setup-failure.tsx';
import './workspace-agent-setup.css';

/** The sheet on which an agent is made. */
export const WorkspaceAgentSetup = () => {
  const { t } = useText();
  const agents = useAgents();
  const making = createAgentMaking(agents.agentSetup()?.sectionId ?? null);
  const { sidebarLayout } = useSidebar();
  const { spaceName } = useSpaces();
  onCleanup(() => agents.setAgentBeingMade(null));
  const isFirst = () => agents.agentListSettled() && agents.agentList().length === 0;
  /** Nobody could answer, and nothing is on its way that would change that. */
  const isWithoutModel = () =>
    making.runtime() === null &&
    agents.modelOptions() !== null &&
    ['blocked', 'stopped'].includes(agents.agentStatus()?.phase ?? '');
  createEffect(() => agents.setAgentBeingMade(isWithoutModel() ? null : making.draft()));

  const heading = (): string => {
    if (making.step() === 'drafting') return t('agent.prompt.drafting');
    if (making.step() === 'review') return making.draft().name.trim() || making.fallbackName;
    if (isWithoutModel()) {
      const [program] = offeredPrograms(agents.agentStatus());
      return program && needsSignIn(program)
        ? t('agent.programs.signIn', { name: programName(program) })
        : t('agent.programs.missing');
    }
    const space = spaceName();
    if (isFirst() && space !== undefined) return t('agent.setup.spaceTitle', { space });
    return t(isFirst() ? 'agent.setup.firstTitle' : 'agent.setup.title');
  };
  const lead = (): string => {
    if (making.step() === 'drafting') return making.prompt();
    if (making.step() === 'review') return t('agent.setup.reviewLead');
    if (!isWithoutModel()) return t(isFirst() && spaceName() ? 'agent.setup.spaceLead' : 'agent.setup.lead');
    return t(
      offeredPrograms(agents.agentStatus()).some(needsSignIn) ? 'agent.programs.signInLead' : 'agent.programs.missingLead',
    );
  };
  const mood = (): AvatarMood => {
    if (making.step() === 'drafting' || making.isRedrafting()) return 'working';
    return isWithoutModel() ? 'asleep' : 'idle';
  };
  const modelPicker = () => (
    <Show
      when={making.runtime()}
      fallback={
        <Field label={t('provider.picker.model')}>
          <Input disabled value={t(isWithoutModel() ? 'provider.status.unavailable' : 'provider.status.checking')} />
        </Field>
      }
    >
      {(runtime) => (
        <Field label={t('provider.picker.model')}>
          <ProviderModelPicker
            provider={runtime().provider}
            model={runtime().model}
            reasoningEffort={runtime().reasoningEffort}
            modelOptions={agents.modelOptions() ?? []}
            agentStatus={agents.agentStatus()}
            disabled={agents.creatingAgent()}
            onChange={(model, provider) => {
              const effort = keptEffort(agents.modelOptions() ?? [], provider, model, runtime().reasoningEffort);
              making.setRuntime({ provider, model, reasoningEffort: effort });
            }}
            onReasoningEffortChange={(reasoningEffort) => making.setRuntime({ ...runtime(), reasoningEffort })}
            onConnectProvider={(provider) => providersPort().connectProvider(provider)}
          />
        </Field>
      )}
    </Show>
  );

  return (
    <div class="agent-setup">
      <header class="agent-setup-head" aria-live="polite">
        <AgentAvatar seed={making.draft().avatarSeed} hue={making.draft().avatarHue} mood={mood()} live />
        <div>
          <h1>{heading()}</h1>
          <p>{lead()}</p>
        </div>
      </header>
      <SetupFailure failure={making.failure()} />
      <Switch>
        <Match when={making.step() === 'drafting'}>
          <AgentDraftingOutline onCancel={making.goBack} />
        </Match>
        <Match when={making.step() === 'review'}>
          <FirstAgentSetup making={making} sections={sidebarLayout().sections} modelPicker={modelPicker()} />
        </Match>
        <Match when={isWithoutModel()}>
          <AgentPrograms status={agents.agentStatus()} />
        </Match>
        <Match when={true}>
          <AgentPromptStep making={making} sections={sidebarLayout().sections} modelPicker={modelPicker()} />
        </Match>
      </Switch>
    </div>
  );
};
