/*
 * Offers other models to an agent whose usage limit is reached, and moves the agent to the one
 * chosen. The agent's profile and the source of backup models yield a list of options: the first
 * becomes the button, some of the others fill the menu beside it. Each choice ends in one update
 * of the agent, and a failed update goes to the caller. With no options, nothing is drawn.
 */
import { isProviderId } from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { ChevronDownIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { type BackupModelOption, readyBackupModels, rememberedBackupModels } from '../../agents/backup-models/backup-models.ts';
import { backupModelLabel, useBackupModelSource } from '../../agents/backup-models/use-backup-models.ts';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';
import { useAgents } from '../../workspace/agents-context.tsx';

/** More stand in the choice of the agent's model. */
const OTHERS = 5;

interface OtherModelOfferProps {
  readonly agent: AgentProfile;
  readonly onFailure: (failure: unknown) => void;
}

/** Lets the messages that wait for the end of a usage limit go to another model. The agent returns to its own one afterwards. */
export const OtherModelOffer = (props: OtherModelOfferProps) => {
  const { t } = useText();
  const { updateAgent } = useAgents();
  const source = useBackupModelSource();
  const [isMoving, setMoving] = createSignal(false);

  // An unknown provider gets no options. With automatic backup on, the offer disappears only if a
  // ready option comes from the agent's own order; otherwise the person still has to choose. The
  // includes call compares objects by identity, so an equal copy of a choice would not count as
  // part of the order.
  const options = createMemo((): readonly BackupModelOption[] => {
    const { backupModels, model, provider, providerAccountId } = props.agent;
    if (!isProviderId(provider)) return [];
    const order = backupModels?.order ?? [];
    const ready = readyBackupModels({ provider, model, ...(providerAccountId && { providerAccountId }) }, order, source());
    // The agent goes on by itself.
    return backupModels?.automatic && ready.some(({ choice }) => order.includes(choice)) ? [] : ready;
  });
  const goOnWith = async ({ choice }: BackupModelOption, isRemembered = false): Promise<void> => {
    // The menu items are not disabled during a move, so a second choice is dropped here.
    if (isMoving()) return;
    setMoving(true);
    const { provider, model, providerAccountId = null } = choice;
    // False unless the choice is to be remembered; the spread below then adds no backupModels key,
    // and the update does not mention the stored order.
    const backupModels = isRemembered && rememberedBackupModels(choice, props.agent.backupModels);
    // A choice without an account sends null rather than leaving the key out, so the update names
    // the account explicitly.
    const change = { provider, model, providerAccountId, leaveUsageLimit: true, ...(backupModels && { backupModels }) };
    // The catch hands over the failure and lets the next line run, which frees the button again.
    await updateAgent(props.agent.id, change).catch(props.onFailure);
    setMoving(false);
  };

  // The menu repeats the first option as the one to remember, then lists the second to the sixth.
  // Of eight options, the last two are not shown.
  return (
    <Show when={options()[0]}>
      {(first) => (
        <>
          <Button variant="secondary" size="sm" loading={isMoving()} onClick={() => void goOnWith(first())}>
            {t('composer.usageLimit.goOn', { model: backupModelLabel(first(), t) })}
          </Button>
          <DropdownMenu placement="top-end">
            <DropdownMenu.Trigger as={IconButton} size="icon-sm" label={t('composer.usageLimit.others')} data-sound-open="">
              <ChevronDownIcon />
            </DropdownMenu.Trigger>
            <DropdownMenu.Content aria-label={t('composer.usageLimit.others')}>
              <DropdownMenu.Item onSelect={() => void goOnWith(first(), true)}>
                {t('composer.usageLimit.always', { model: backupModelLabel(first(), t) })}
              </DropdownMenu.Item>
              <For each={options().slice(1, 1 + OTHERS)}>
                {(option) => (
                  <DropdownMenu.Item onSelect={() => void goOnWith(option)}>
                    {t('composer.usageLimit.goOn', { model: backupModelLabel(option, t) })}
                  </DropdownMenu.Item>
                )}
              </For>
            </DropdownMenu.Content>
          </DropdownMenu>
        </>
      )}
    </Show>
  );
};
