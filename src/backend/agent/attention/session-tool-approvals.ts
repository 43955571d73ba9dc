import { isDynamicRecord } from '@tevu/contracts/runtime-values';

/** The settings of each tool, by the server that offers it. */
export type SessionToolSettings = readonly (readonly [server: string, tools: Readonly<Record<string, unknown>>])[];

const settingsByTool = (settings: SessionToolSettings): Map<string, unknown> =>
  new Map(
    settings.flatMap(([server, tools]) =>
      Object.entries(tools).map(([tool, setting]) => [JSON.stringify([server, tool]), setting]),
    ),
  );

/** Whether a session may not keep the tools that it started with: only a further approval leaves them as they are. */
export const approvalRevoked = (started: SessionToolSettings, current: SessionToolSettings): boolean => {
  const before = settingsByTool(started);
  const now = settingsByTool(current);
  const isChanged = [...before].some(([tool, setting]) => JSON.stringify(now.get(tool)) !== JSON.stringify(setting));
  const isAsked = ([tool, setting]: [string, unknown]) =>
    !before.has(tool) && !(isDynamicRecord(setting) && setting.approval_mode === 'approve');
  return isChanged || [...now].some(isAsked);
};
