import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { SidebarSection } from '@tevu/contracts/sidebar-layout';
import { Button } from '@tevu/ui/button.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { PencilIcon, SparkleIcon } from '@tevu/ui/icon.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Textarea } from '@tevu/ui/textarea.tsx';
import { createSignal, For, type JSX, onMount, Show } from 'solid-js';
import { isModKey } from '../../window/platform-context.tsx';
import { AgentSectionSelect } from '../agent-section-select.tsx';
import { READY_AGENTS, type ReadyAgent } from '../ready-agents.ts';
import type { AgentMaking } from './agent-making.ts';
import { DiscardAgent } from './discard-agent.tsx';
import { ReadyAgentDialog } from './ready-agent-dialog.tsx';

/** As many as stand beside each other; the review offers the others. */
const EXAMPLES = READY_AGENTS.slice(0, 3);

interface AgentPromptStepProps {
  readonly making: AgentMaking;
  readonly sections: readonly SidebarSection[];
  readonly modelPicker: JSX.Element;
}

/** The person picks a ready agent, or says in their own words what they need. */
export const AgentPromptStep = (props: AgentPromptStepProps) => {
  const { t } = useText();
  let words!: HTMLTextAreaElement;
  onMount(() => words.focus());
  const [pendingExample, setPendingExample] = createSignal<ReadyAgent | null>(null);

  const isBlank = () => props.making.prompt().trim() === '';
  /** Why no agent can be drafted yet. */
  const blockedReason = (): string | undefined => {
    if (!props.making.runtime()) return t('provider.status.checking');
    return isBlank() ? t('agent.prompt.blank') : undefined;
  };
  const start = (): void => {
    if (blockedReason() === undefined) void props.making.draftFromPrompt();
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        start();
      }}
    >
      <div class="agent-examples">
        <For each={EXAMPLES}>
          {(agent) => (
            <button type="button" class="agent-example" aria-haspopup="dialog" onClick={() => setPendingExample(agent)}>
              <AgentAvatar seed={agent.avatarSeed} hue={agent.avatarHue} />
              <span>
                <b>{t(agent.name)}</b>
                <small>{t(agent.title)}</small>
              </span>
            </button>
          )}
        </For>
      </div>
      <Show when={pendingExample()} keyed>
        {(agent) => <ReadyAgentDialog agent={agent} making={props.making} onClose={() => setPendingExample(null)} />}
      </Show>
      <div class="agent-or">{t('agent.prompt.or')}</div>
      <Textarea
        ref={(element) => {
          words = element;
        }}
        class="agent-words"
        rows={3}
        value={props.making.prompt()}
        maxLength={INPUT_LIMITS.messageText}
        placeholder={t('agent.prompt.placeholder')}
        aria-label={t('agent.prompt.placeholder')}
        onValueChange={props.making.setPrompt}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || !isModKey(event)) return;
          event.preventDefault();
          start();
        }}
      />
      <div class="agent-choices">
        <Field label={t('agent.setup.name')}>
          <Input
            value={props.making.draft().name}
            maxLength={INPUT_LIMITS.agentName}
            autocomplete="off"
            placeholder={props.making.fallbackName}
            onValueChange={(name) => props.making.updateDraft({ name })}
          />
        </Field>
        <Field label={t('agent.prompt.section')}>
          <AgentSectionSelect
            sections={props.sections}
            value={props.making.draft().sectionId}
            onChange={(sectionId) => props.making.updateDraft({ sectionId })}
          />
        </Field>
        {props.modelPicker}
      </div>
      <div class="agent-setup-actions">
        <Button type="submit" disabled={blockedReason() !== undefined} title={blockedReason()}>
          <SparkleIcon />
          {t('agent.prompt.draft')}
        </Button>
        <Button variant="secondary" onClick={() => props.making.fillInByHand()}>
          <PencilIcon />
          {t('agent.prompt.manual')}
        </Button>
        <DiscardAgent making={props.making} />
      </div>
    </form>
  );
};
