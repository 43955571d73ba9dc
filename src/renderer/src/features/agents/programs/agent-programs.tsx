import { ProviderLogo } from '@tevu/brand/provider-logo.tsx';
import type { AgentStatus } from '@tevu/contracts/provider-status';
import { Button } from '@tevu/ui/button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, createSignal, For, on, Show } from 'solid-js';
import { providersPort } from '../../../ports.ts';
import { usePlatform } from '../../window/platform-context.tsx';
import './agent-programs.css';
import { ProgramCommands } from './program-commands.tsx';
import { needsSignIn, offeredPrograms, programName } from './program-guide.ts';

/** Which programs run agents, and what brings each of them to work. It stands where none of them does. */
export const AgentPrograms = (props: { readonly status: AgentStatus | null }) => {
  const { t, sourceText } = useText();
  const { appFocused } = usePlatform();
  const [isChecking, setChecking] = createSignal(false);

  const check = async (automatic: boolean): Promise<void> => {
    if (isChecking()) return;
    setChecking(true);
    try {
      await providersPort().refreshAgentProviders({ automatic });
    } catch (error) {
      if (!automatic) toast.error(t('onboarding.error.refresh'), { error });
    } finally {
      setChecking(false);
    }
  };
  // Whoever comes back from a terminal has probably typed the command.
  createEffect(on(appFocused, (isFocused) => isFocused && void check(true), { defer: true }));

  return (
    <div class="agent-programs">
      <ul>
        <For each={offeredPrograms(props.status)}>
          {(program) => (
            <li>
              <ProviderLogo provider={program.id} />
              <div class="agent-program">
                <b>{programName(program)}</b>
                <Show when={!needsSignIn(program) && program.message}>{(message) => <span>{sourceText(message())}</span>}</Show>
                <ProgramCommands status={program} />
              </div>
            </li>
          )}
        </For>
      </ul>
      <Button variant="secondary" loading={isChecking()} onClick={() => check(false)}>
        {t('provider.refresh')}
      </Button>
    </div>
  );
};
