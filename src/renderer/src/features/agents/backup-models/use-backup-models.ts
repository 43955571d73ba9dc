import type { TextValue } from '@tevu/ui/text.tsx';
import { type Accessor, createMemo } from 'solid-js';
import { useTurns } from '../../conversation/turns-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import type { BackupModelOption, BackupModelSource } from './backup-models.ts';

export const useBackupModelSource = (): Accessor<BackupModelSource> => {
  const turns = useTurns();
  const { agentStatus, modelOptions } = useAgents();
  return createMemo(() => ({
    modelOptions: modelOptions() ?? [],
    providers: agentStatus()?.providers ?? [],
    limited: turns.usageLimitedModels,
  }));
};

export const backupModelLabel = ({ model, account }: BackupModelOption, t: TextValue['t']): string => {
  if (!account) return model;
  const { status, number } = account;
  return `${model} (${status.label ?? status.email ?? t('provider.account.numbered', { number })})`;
};
