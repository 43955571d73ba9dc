/*
 * Lets a person choose and order the models an agent falls back to, and whether it asks before it
 * switches. The stored value is one object with `automatic` and `order`; a change to either goes
 * through `save`, which writes both together. `createBackupModels` turns the stored order into
 * entries with a state and a label, for the row on the main page as well as for the page itself.
 * Positions in `entries` equal those in `order`, which is what moving and removing rely on.
 */
import { type AgentBackupModels, BACKUP_MODELS_LIMIT, isProviderId } from '@tevu/contracts/agents';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Badge } from '@tevu/ui/badge.tsx';
import { SettingsLinkGroup, SettingsLinkRow } from '@tevu/ui/features/settings/settings-panel.tsx';
import { ArrowLeftRightIcon, ArrowUpIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Item, ItemActions, ItemContent, ItemMedia, ItemTitle } from '@tevu/ui/item.tsx';
import { SearchSelect } from '@tevu/ui/search-select.tsx';
import { SwitchField } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, Index, Show } from 'solid-js';
import { useAgents } from '../../workspace/agents-context.tsx';
import {
  type BackupModelOption,
  backupModelOption,
  backupModelOptions,
  storedBackupModels,
} from '../backup-models/backup-models.ts';
import { backupModelLabel, useBackupModelSource } from '../backup-models/use-backup-models.ts';
import { CUSTOM_RAIL } from '../picker/picker-entries.ts';
import { ProviderMark } from '../picker/provider-mark.tsx';
import { useAgentSettings } from './agent-settings.ts';

/**
 * Null means no badge: the `Show` around it draws nothing then. A new state does not compile until
 * it has an entry here.
 */
const STATE_LABELS = {
  ready: null,
  limited: 'agentSettings.backupModels.limited',
  unavailable: 'agentSettings.backupModels.unavailable',
} as const satisfies Record<BackupModelOption['state'], MessageKey | null>;

/**
 * Called once by the row and once by the page. Each gets memos of its own, but both read the same
 * setting, so they agree.
 */
const createBackupModels = () => {
  const { backupModels } = useAgentSettings();
  const source = useBackupModelSource();
  // An agent with nothing stored yet counts as one with an empty list.
  const order = () => backupModels.value()?.order ?? [];
  const entries = createMemo(() => order().map((choice) => backupModelOption(choice, source())));
  return { source, order, entries };
};

/** Leads to the page, and names the models. */
export const BackupModelsRow = () => {
  const { t } = useText();
  const { openPage } = useAgentSettings();
  const { entries } = createBackupModels();
  return (
    <SettingsLinkRow
      icon={<ArrowLeftRightIcon />}
      label={t('agentSettings.backupModels.title')}
      value={entries()
        .map(({ model }) => model)
        .join(', ')}
      ref={(row) => row.setAttribute('data-page', 'backup-models')}
      onClick={() => openPage('backup-models')}
    />
  );
};

/** What the agent goes on with when its own model has reached its limit. */
export const BackupModelsPage = () => {
  const { t } = useText();
  const { modelOptions } = useAgents();
  const { agent, backupModels, runtime } = useAgentSettings();
  const { entries, order, source } = createBackupModels();
  let list!: HTMLDivElement;

  const automatic = () => backupModels.value()?.automatic ?? false;
  // Fills in what the change does not name. With A and B in the list, `save({ automatic: true })`
  // stores true and still A, B. The order is copied, so the stored list is not handed on itself.
  const save = (change: Partial<AgentBackupModels>): void =>
    backupModels.change(storedBackupModels({ automatic: automatic(), order: [...order()], ...change }));
  // The agent's own model counts as taken, since falling back to it would gain nothing. If its
  // provider is not one `isProviderId` accepts, only the list counts as taken. Models at their
  // limit can still be added; unavailable ones cannot.
  const addable = createMemo(() => {
    const { provider, ...own } = runtime.value();
    const taken = isProviderId(provider) ? [{ ...own, provider }, ...order()] : order();
    return backupModelOptions(source(), taken).filter(({ state }) => state !== 'unavailable');
  });
  const names = () => {
    const { provider, model } = runtime.value();
    // Until the models are listed, or when the agent's own is not among them, the text names the
    // model by its id.
    const option = modelOptions()?.find((listed) => listed.provider === provider && listed.id === model);
    return { name: agent.name, model: option?.name ?? model };
  };

  // The inner `splice` runs first. For A, B, C and index 2 it takes out C, and the outer one puts
  // it in at 1: A, C, B. The index must be at least 1, which holds because the first row has no
  // such button.
  const moveUp = (index: number): void => {
    const next = [...order()];
    next.splice(index - 1, 0, ...next.splice(index, 1));
    // The focus then follows the entry, now in row `index - 1`. As the first row has no up button,
    // that row's button is number `index - 2`. From index 2 this is button 0; from index 1 there
    // is none, and the focus is not moved.
    save({ order: next });
    // It can go on upwards.
    list.querySelectorAll<HTMLElement>('.agent-settings-model-up')[index - 2]?.focus();
  };
  const remove = (index: number): void => {
    save({ order: order().toSpliced(index, 1) });
    // `Index` keeps rows by position, so taking B out of A, B, C drops the third row and the focus
    // stays on the second, now C. Only when the focused row itself is dropped does the focus leave
    // the list; the last button left then takes it.
    if (!list.contains(document.activeElement)) [...list.querySelectorAll('button')].at(-1)?.focus();
  };

  return (
    <>
      <p class="agent-settings-note">
        {t(automatic() ? 'agentSettings.backupModels.introAutomatic' : 'agentSettings.backupModels.intro', names())}
      </p>
      <SwitchField
        label={t('agentSettings.backupModels.ask')}
        checked={!automatic()}
        onChange={(asks) => save({ automatic: !asks })}
      />
      <SettingsLinkGroup title={t('agentSettings.backupModels.order')}>
        <div ref={list} class="agent-settings-models">
          <Index each={entries()}>
            {(entry, index) => (
              <Item size="compact">
                <ItemMedia>
                  <ProviderMark rail={entry().choice.provider === 'acp' ? CUSTOM_RAIL : entry().choice.provider} />
                </ItemMedia>
                <ItemContent>
                  <ItemTitle>{backupModelLabel(entry(), t)}</ItemTitle>
                </ItemContent>
                <ItemActions>
                  <Show when={STATE_LABELS[entry().state]}>{(label) => <Badge>{t(label())}</Badge>}</Show>
                  <Show when={index > 0}>
                    <IconButton
                      class="agent-settings-model-up"
                      label={t('agentSettings.backupModels.moveUp', { model: backupModelLabel(entry(), t) })}
                      onClick={() => moveUp(index)}
                    >
                      <ArrowUpIcon />
                    </IconButton>
                  </Show>
                  <IconButton
                    label={t('agentSettings.backupModels.remove', { model: backupModelLabel(entry(), t) })}
                    onClick={() => remove(index)}
                  >
                    <XIcon />
                  </IconButton>
                </ItemActions>
              </Item>
            )}
          </Index>
          <Show when={addable().length > 0 && order().length < BACKUP_MODELS_LIMIT}>
            <SearchSelect
              aria-label={t('agentSettings.backupModels.add')}
              options={addable()}
              value={null}
              optionValue={({ key }) => key}
              label={(option) => backupModelLabel(option, t)}
              onChange={({ choice }) => save({ order: [...order(), choice] })}
            >
              <span class="tevu-select-value">{t('agentSettings.backupModels.add')}</span>
            </SearchSelect>
          </Show>
        </div>
      </SettingsLinkGroup>
      <p class="agent-settings-note">{t('agentSettings.backupModels.note', names())}</p>
    </>
  );
};
