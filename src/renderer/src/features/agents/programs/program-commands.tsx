import type { AgentProviderStatus } from '@tevu/contracts/provider-status';
import { CopyButton } from '@tevu/ui/copy-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For } from 'solid-js';
import { missingCommands } from './program-guide.ts';
import './program-commands.css';

/** What a person types in a terminal to get a provider to work. */
export const ProgramCommands = (props: { readonly status: AgentProviderStatus }) => {
  const { t } = useText();
  return (
    <For each={missingCommands(props.status)}>
      {(command) => (
        <div class="program-command">
          <code>{command}</code>
          <CopyButton iconOnly size="icon-xs" variant="ghost" value={command} label={t('agent.programs.copy', { command })} />
        </div>
      )}
    </For>
  );
};
