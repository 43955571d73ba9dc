import { agentProviderCliName, agentProviderName } from '@tevu/contracts/agent-providers';
import { DEFAULT_PROVIDER_ACCOUNT, isProviderId, type ReasoningEffort } from '@tevu/contracts/agents';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Button } from '@tevu/ui/button.tsx';
import { Combobox } from '@tevu/ui/combobox.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { PlusIcon } from '@tevu/ui/icon.tsx';
import { Progress } from '@tevu/ui/progress.tsx';
import { Select } from '@tevu/ui/select.tsx';
import { SlidingTabs } from '@tevu/ui/sliding-tabs.tsx';
import { Switch } from '@tevu/ui/switch.tsx';
import { type TextValue, useText } from '@tevu/ui/text.tsx';
import { Switch as Choice, createMemo, createSignal, For, Match, Show } from 'solid-js';
import { ProgramCommands } from '../programs/program-commands.tsx';
import { CUSTOM_RAIL, type EntryState, entryState, modelsOfRail, type PickerEntry } from './picker-entries.ts';
import { groupPickerModels, type PickerModel, pickerModels } from './picker-models.ts';
import type { ProviderModelPickerProps } from './provider-model-picker.tsx';

/** As many efforts as fit beside each other. */
const SEGMENTS = 3;

export const entryName = ({ rail, account, number }: PickerEntry, t: TextValue['t']): string => {
  const provider = rail === CUSTOM_RAIL ? t('provider.custom.name') : agentProviderName(rail);
  if (!account || number === 0) return provider;
  return `${provider}: ${account.label ?? account.email ?? t('provider.account.numbered', { number })}`;
};

const ACTION_LABELS: Readonly<Record<NonNullable<EntryState['action']>, MessageKey>> = {
  cancel: 'common.cancel',
  connect: 'onboarding.action.connect',
  download: 'provider.settings.action.download',
  retry: 'common.retry',
};

const STATE_LABELS: Readonly<Record<string, MessageKey>> = {
  'sign-in-required': 'provider.status.signInRequired',
  'not-installed': 'provider.status.notInstalled',
  outdated: 'provider.status.updateRequired',
  error: 'provider.status.unavailable',
};

interface PickerPanelProps {
  readonly picker: ProviderModelPickerProps;
  readonly entry: PickerEntry;
  /** What is chosen now, wherever it stands. */
  readonly model: PickerModel | undefined;
  readonly effort: ReasoningEffort | undefined;
  readonly nameId: string;
  readonly onAddCustomProvider: () => void;
}

/** One provider: how it is doing, its models, and how the chosen one works. */
export const PickerPanel = (props: PickerPanelProps) => {
  const { t, format, sourceText, errorMessage } = useText();
  const [connectError, setConnectError] = createSignal<string | null>(null);
  const state = createMemo(() => entryState(props.entry, props.picker));
  const name = () => entryName(props.entry, t);
  const provider = () => {
    const { id } = state().status;
    return isProviderId(id) ? id : null;
  };

  const summary = (): string => {
    const { status, runtime, isAvailable, isConnecting } = state();
    if (!isAvailable && (runtime?.phase === 'downloading' || runtime?.phase === 'finishing'))
      return t('provider.status.settingUp');
    if (!isAvailable && runtime?.phase === 'download-error') {
      return t(runtime.version === null ? 'provider.status.setupFailed' : 'provider.status.updateFailed');
    }
    if (!isAvailable && isConnecting) return t('provider.status.connecting');
    if (!isAvailable) return t(STATE_LABELS[status.state] ?? 'provider.status.checking');
    const email = props.entry.account?.email ?? status.email;
    if (email) return email;
    const cli = provider() === null ? name() : agentProviderCliName(provider()!);
    return status.version === null ? t('provider.picker.cliReady', { cli }) : `${cli} ${status.version}`;
  };
  const explanation = (): string | null => {
    const { status, runtime, isConnecting } = state();
    if (runtime?.phase === 'downloading') {
      return t('provider.picker.downloading', { percent: format.percent(Math.round(runtime.progress ?? 0) / 100) });
    }
    if (runtime?.phase === 'finishing') return t('provider.status.settingUp');
    if (isConnecting && status.state === 'sign-in-required') return t('provider.connecting.browserHint');
    const told = runtime?.message ?? status.message;
    if (connectError() !== null) return connectError();
    if (told) return sourceText(told);
    return status.state === 'checking' ? null : t('provider.picker.unavailable', { name: name() });
  };

  const act = async (): Promise<void> => {
    const id = provider();
    if (id === null) return;
    const { picker } = props;
    if (state().action === 'cancel') return picker.onCancelProviderDownload?.(id);
    if (state().action !== 'connect') return picker.onDownloadProvider?.(id);
    setConnectError(null);
    try {
      await picker.onConnectProvider?.(id);
    } catch (failure) {
      setConnectError(errorMessage(failure, t('app.provider.connectFailedRetry', { name: name() })));
    }
  };

  // The models. Every space of a search must match, so the list searches itself.
  const [search, setSearch] = createSignal('');
  const rows = createMemo(() => pickerModels(modelsOfRail(props.entry.rail, props.picker)));
  const found = createMemo(() => groupPickerModels(rows(), search()).flatMap(({ models }) => models));
  const isOwnRow = () => props.model !== undefined && rows().some(({ option }) => option.id === props.model?.option.id);
  const nothing = (): string => {
    if (search().trim() !== '') return t('provider.picker.noMatches');
    if (props.entry.rail !== CUSTOM_RAIL) return t('provider.picker.noModels', { name: name() });
    return t(props.picker.customProviders?.length ? 'provider.picker.customPending' : 'provider.picker.customEmpty');
  };
  const choose = ({ option }: PickerModel): void => {
    if (props.picker.disabled || !isProviderId(option.provider)) return;
    const account = props.entry.account?.id;
    props.picker.onChange(option.id, option.provider, account === DEFAULT_PROVIDER_ACCOUNT ? undefined : account);
  };

  // How the chosen model works.
  const efforts = (): readonly ReasoningEffort[] => {
    const { variants = [], option } = props.model ?? {};
    return variants.length > 0 ? variants.map(({ effort }) => effort) : (option?.supportedReasoningEfforts ?? []);
  };
  const isEffortFixed = () => props.picker.disabled || props.model?.option.reasoningEffortConfigurable === false;
  const chooseEffort = (effort: ReasoningEffort | null): void => {
    if (effort === null || effort === props.effort || isEffortFixed()) return;
    const variant = props.model?.variants.find((candidate) => candidate.effort === effort);
    const owner = props.model?.option.provider;
    if (variant && isProviderId(owner)) props.picker.onChange(variant.id, owner, props.picker.providerAccountId ?? undefined);
    else props.picker.onReasoningEffortChange?.(effort);
  };
  const effortChoices = createMemo(() => efforts().map((id) => ({ id, name: t(`provider.effort.${id}`) })));

  return (
    <>
      <div class="picker-head">
        <div>
          <b id={props.nameId}>{name()}</b>
          <small>{summary()}</small>
        </div>
        <Show when={props.entry.rail === CUSTOM_RAIL && props.picker.onAddCustomProvider}>
          <Button size="xs" variant="ghost" onClick={() => props.onAddCustomProvider()}>
            <PlusIcon />
            {t('provider.picker.addProvider')}
          </Button>
        </Show>
      </div>
      <Show when={!state().isAvailable}>
        <div class="picker-state">
          <Show when={explanation()}>{(text) => <p role="status">{text()}</p>}</Show>
          <Show when={state().runtime?.phase === 'downloading'}>
            <Progress value={state().runtime?.progress ?? 0} aria-label={t('provider.picker.download', { name: name() })} />
          </Show>
          <ProgramCommands status={state().status} />
          <Show when={state().action}>
            {(action) => (
              <Button size="sm" variant={action() === 'download' ? 'default' : 'secondary'} onClick={act}>
                {t(ACTION_LABELS[action()])}
              </Button>
            )}
          </Show>
        </div>
      </Show>
      <Show when={state().isAvailable || rows().length > 0}>
        <Combobox
          class="picker-models"
          options={found()}
          isSearched
          value={isOwnRow() ? props.model : null}
          optionValue={({ option }) => option.id}
          optionTextValue={(row) => row.name}
          optionGroup={(row) => row.service}
          query={search()}
          onQueryChange={setSearch}
          label={t('provider.picker.search')}
          placeholder={t('provider.picker.search')}
          empty={nothing()}
          onChange={choose}
        >
          {(row) => (
            <span class="picker-model">
              <span>{row.name}</span>
              <small>{row.option.description}</small>
            </span>
          )}
        </Combobox>
      </Show>
      <Show when={isOwnRow() && (efforts().length > 0 || props.model?.option.fastServiceTier)}>
        <div class="picker-foot">
          <Show when={efforts().length > 0 && props.effort}>
            {(effort) => (
              <div class="picker-row">
                <span>{t('provider.picker.effort')}</span>
                <Choice>
                  <Match when={efforts().length <= SEGMENTS}>
                    <SlidingTabs.Root
                      value={effort()}
                      onChange={(next) => chooseEffort(next as ReasoningEffort)}
                      disabled={isEffortFixed()}
                    >
                      <SlidingTabs.List size="sm" aria-label={t('provider.picker.effortLabel')}>
                        <For each={effortChoices()}>
                          {({ id, name }) => <SlidingTabs.Trigger value={id}>{name}</SlidingTabs.Trigger>}
                        </For>
                      </SlidingTabs.List>
                    </SlidingTabs.Root>
                  </Match>
                  <Match when={true}>
                    <Select<{ readonly id: ReasoningEffort; readonly name: string }>
                      options={effortChoices()}
                      value={effortChoices().find(({ id }) => id === effort())!}
                      optionValue="id"
                      optionTextValue="name"
                      onChange={(choice) => chooseEffort(choice?.id ?? null)}
                      disabled={isEffortFixed()}
                      aria-label={t('provider.picker.effortLabel')}
                    />
                  </Match>
                </Choice>
              </div>
            )}
          </Show>
          <Show when={props.model?.option.fastServiceTier && props.picker.onFastModeChange}>
            <Field label={t('provider.picker.fast')} class="picker-row">
              <Switch
                checked={props.picker.fastMode === true}
                disabled={props.picker.disabled}
                aria-label={t('provider.picker.fastLabel')}
                onChange={(isOn) => props.picker.onFastModeChange?.(isOn)}
              />
            </Field>
          </Show>
        </div>
      </Show>
      <Show when={props.picker.switchCostNote}>
        <p class="picker-note">{props.picker.switchCostNote}</p>
      </Show>
    </>
  );
};
