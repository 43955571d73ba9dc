import type { LockableProfileField } from '@tevu/contracts/agent-profiles';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { SidebarSection } from '@tevu/contracts/sidebar-layout';
import { Button } from '@tevu/ui/button.tsx';
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { ArrowLeftIcon, ShieldCheckIcon, ShieldExclamationPointIcon, SparkleIcon } from '@tevu/ui/icon.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { SwitchField } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Textarea } from '@tevu/ui/textarea.tsx';
import { createSignal, For, type JSX, onMount, Show } from 'solid-js';
import { useAgents } from '../../workspace/agents-context.tsx';
import { readyAgentDraft } from '../agent-profile-draft.ts';
import { AgentSectionSelect } from '../agent-section-select.tsx';
import { InstructionsLimit, instructionsTooLong } from '../instructions-limit.tsx';
import { READY_AGENTS, type ReadyAgent } from '../ready-agents.ts';
import type { AgentMaking } from './agent-making.ts';
import { DiscardAgent } from './discard-agent.tsx';
import { dragScroll } from './drag-scroll.ts';
import { EditedMark } from './edited-mark.tsx';

interface FirstAgentSetupProps {
  readonly making: AgentMaking;
  readonly sections: readonly SidebarSection[];
  readonly modelPicker: JSX.Element;
}

/** The agent as it will be, to be looked over and changed before it is made. */
export const FirstAgentSetup = (props: FirstAgentSetupProps) => {
  const { t } = useText();
  const { creatingAgent } = useAgents();
  const [wish, setWish] = createSignal('');
  const [isConfirming, setConfirming] = createSignal(false);
  let create!: HTMLElement;
  let name!: HTMLInputElement;
  const draft = () => props.making.draft();
  const isBusy = () => creatingAgent() || props.making.isRedrafting();
  const isTooLong = () => instructionsTooLong(draft().purpose);
  // What is whole already only needs a press; an empty form begins with the name.
  onMount(() => (draft().purpose === '' ? name : create).focus());

  const label = (text: string, field: LockableProfileField) => (
    <>
      {text}
      <EditedMark when={props.making.isDrafted() && props.making.edited().includes(field)} />
    </>
  );
  const redraft = async (): Promise<void> => {
    if (wish().trim() === '' || isBusy()) return;
    if (await props.making.redraft(wish())) setWish('');
  };
  /** A card stays pressed for as long as the form says what it says. */
  const isTaken = (agent: ReadyAgent): boolean => {
    const ready = readyAgentDraft(agent, null);
    return draft().title === ready.title && draft().purpose === ready.purpose;
  };
  /** A card replaces the whole form, so there are none once the person or a model has written something. */
  const offersReadyAgents = () => (draft().title === '' && draft().purpose === '') || READY_AGENTS.some(isTaken);

  return (
    <form
      class="agent-review"
      onSubmit={(event) => {
        event.preventDefault();
        if (!isBusy() && !isTooLong()) void props.making.create();
      }}
    >
      <div class="agent-choices agent-choices-even">
        <Field label={label(t('agent.setup.name'), 'name')}>
          <Input
            ref={(element) => {
              name = element;
            }}
            value={draft().name}
            maxLength={INPUT_LIMITS.agentName}
            autocomplete="off"
            placeholder={props.making.fallbackName}
            disabled={isBusy()}
            onValueChange={(text) => props.making.updateDraft({ name: text })}
          />
        </Field>
        <Field label={label(t('agentSettings.agentTitle'), 'title')}>
          <Input
            value={draft().title}
            maxLength={INPUT_LIMITS.agentTitle}
            autocomplete="off"
            placeholder={t('agentSettings.agentTitlePlaceholder')}
            disabled={isBusy()}
            onValueChange={(title) => props.making.updateDraft({ title })}
          />
        </Field>
      </div>
      <Field label={label(t('agent.setup.instructions'), 'description')}>
        <Textarea
          rows={draft().purpose === '' ? 3 : 6}
          value={draft().purpose}
          invalid={isTooLong()}
          placeholder={t('agent.setup.purposePlaceholder')}
          disabled={isBusy()}
          onValueChange={(purpose) => props.making.updateDraft({ purpose })}
        />
        <InstructionsLimit text={draft().purpose} />
      </Field>
      <div class="agent-choices agent-choices-even">
        <Field label={label(t('agent.prompt.section'), 'sectionId')}>
          <AgentSectionSelect
            sections={props.sections}
            value={draft().sectionId}
            disabled={isBusy()}
            onChange={(sectionId) => props.making.updateDraft({ sectionId })}
          />
        </Field>
        {props.modelPicker}
      </div>
      <Show when={props.making.mayAllowAll}>
        <SwitchField
          label={t('agent.setup.allowAll')}
          description={t(props.making.fullAccess() ? 'agentSettings.approval.fullNote' : 'agent.setup.askNote')}
          media={props.making.fullAccess() ? <ShieldExclamationPointIcon /> : <ShieldCheckIcon />}
          checked={props.making.fullAccess()}
          disabled={isBusy()}
          onChange={(isOn) => (isOn ? setConfirming(true) : props.making.setFullAccess(false))}
        />
        <ConfirmDialog
          open={isConfirming()}
          tone="destructive"
          icon={<ShieldExclamationPointIcon />}
          title={t('agent.setup.allowAllConfirm')}
          description={t('agentSettings.approval.fullNote')}
          confirmLabel={t('agent.setup.allowAllAction')}
          initialFocus="cancel"
          onCancel={() => setConfirming(false)}
          onConfirm={() => {
            props.making.setFullAccess(true);
            setConfirming(false);
          }}
        />
      </Show>
      <div class="agent-setup-actions">
        <Button
          type="submit"
          ref={(element) => {
            create = element;
          }}
          loading={creatingAgent()}
          disabled={isTooLong() || props.making.isRedrafting()}
        >
          {t('agent.setup.create')}
        </Button>
        <Button variant="ghost" disabled={isBusy()} onClick={() => props.making.goBack()}>
          <ArrowLeftIcon />
          {t('agent.prompt.back')}
        </Button>
        <DiscardAgent making={props.making} disabled={isBusy()} />
      </div>
      <Show when={props.making.runtime() && draft().purpose !== ''}>
        <div class="agent-wish">
          <Input
            value={wish()}
            maxLength={INPUT_LIMITS.messageText}
            placeholder={t('agent.prompt.refinePlaceholder')}
            aria-label={t('agent.prompt.refinePlaceholder')}
            disabled={isBusy()}
            onValueChange={setWish}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' || event.isComposing) return;
              event.preventDefault();
              void redraft();
            }}
          />
          <Button
            variant="secondary"
            loading={props.making.isRedrafting()}
            disabled={wish().trim() === '' || creatingAgent()}
            onClick={redraft}
          >
            <SparkleIcon />
            {t('agent.prompt.redraft')}
          </Button>
        </div>
      </Show>
      <Show when={offersReadyAgents()}>
        <h2 class="agent-suggestions-title">{t('agent.setup.suggestions')}</h2>
        <div class="agent-suggestions" ref={dragScroll}>
          <For each={READY_AGENTS}>
            {(agent) => (
              <button
                type="button"
                class="agent-example"
                aria-label={t('agent.setup.suggestion.label', { name: t(agent.name), description: t(agent.title) })}
                aria-pressed={isTaken(agent)}
                disabled={isBusy()}
                data-sound-select=""
                onClick={() => props.making.takeReadyAgent(agent)}
              >
                <AgentAvatar seed={agent.avatarSeed} hue={agent.avatarHue} />
                <span>
                  <b>{t(agent.name)}</b> <small>{t(agent.title)}</small>
                </span>
              </button>
            )}
          </For>
        </div>
      </Show>
    </form>
  );
};
