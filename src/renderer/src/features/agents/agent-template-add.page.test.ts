import { shownToasts, toast } from '@tevu/ui/toast.tsx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AGENT_TEMPLATE_BACKUP, AGENT_TEMPLATE_MODEL, agentTemplateAdd, type TemplateHost } from './agent-template-add.ts';
import { READY_AGENTS } from './ready-agents.ts';

const optionOf = ({ provider, model }: typeof AGENT_TEMPLATE_MODEL | typeof AGENT_TEMPLATE_BACKUP) =>
  ({ provider, id: model, name: model, defaultReasoningEffort: 'high' }) as const;
const [primary, backup] = [optionOf(AGENT_TEMPLATE_MODEL), optionOf(AGENT_TEMPLATE_BACKUP)];
const researcher = READY_AGENTS[0]!;

const hostWith = (options: ReturnType<TemplateHost['modelOptions']>) => ({
  modelOptions: () => options,
  takenNames: () => ['Researcher'],
  create: vi.fn<TemplateHost['create']>(async () => ({ id: 'new' })),
  describe: vi.fn<TemplateHost['describe']>(async () => {}),
  saveBackup: vi.fn<TemplateHost['saveBackup']>(async () => {}),
});

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }));
afterEach(() => {
  vi.useRealTimers();
  toast.dismiss();
});

test.each([
  ['both models', [primary, backup], primary.id, backup.id],
  ['no backup model', [primary], primary.id, null],
  ['the backup model alone', [backup], null, null],
])('a host with %s gives the agent what its preview says', async (_case, options, modelLabel, backupLabel) => {
  const host = hostWith(options);
  const { add, settings } = agentTemplateAdd(host);
  expect(settings()).toEqual({ modelLabel, backupLabel });
  await add(researcher);
  const [request] = host.create.mock.calls[0]!;
  expect([request.name, request.model ?? null]).toEqual(['Researcher 2', modelLabel]);
  expect(host.saveBackup.mock.calls[0]?.[1].order[0]?.model ?? null).toBe(backupLabel);
});

test.each([
  [1, []],
  [2, ['warning']],
])('the agent stays when its backup model is refused %i times', async (refusals, toasts) => {
  const host = hostWith([primary, backup]);
  for (let count = 0; count < refusals; count += 1) host.saveBackup.mockRejectedValueOnce(new Error());
  const added = agentTemplateAdd(host).add(researcher);
  await vi.runAllTimersAsync();
  expect(await added).toEqual({ id: 'new' });
  expect(host.saveBackup).toHaveBeenCalledTimes(2);
  expect(shownToasts().map(({ data }) => data().kind)).toEqual(toasts);
});
