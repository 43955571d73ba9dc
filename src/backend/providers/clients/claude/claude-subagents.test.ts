import { expect, test } from 'vitest';
import { registerSecretValue } from '../../../core/logger.ts';
import { foldClaudePlanCall, foldClaudePlanResult, newClaudePlanState } from './claude-plans.ts';
import {
  endClaudeSubagentTurn,
  foldClaudeSubagentCall,
  foldClaudeSubagentMessage,
  foldClaudeSubagentResult,
  foldClaudeTaskMessage,
  newClaudeSubagentState,
  stopClaudeSubagents,
} from './claude-subagents.ts';

const SECRET = 'correct-horse-battery-staple';
registerSecretValue(SECRET);

test('the plan of Claude keeps its order while its steps get their ids', () => {
  const state = newClaudePlanState();
  const call = (name: string, input: object, id = 'call') => foldClaudePlanCall(state, { id, name, input });
  call('TaskCreate', { subject: 'One' }, 'first');
  call('TaskCreate', { subject: 'Two' }, 'second');
  foldClaudePlanResult(state, 'first', {}, 'Task #3 created');
  foldClaudePlanResult(state, 'second', { task: { id: '4' } }, '');
  expect(call('TaskUpdate', { taskId: '3', status: 'in_progress', activeForm: 'Doing one' })).toEqual([
    { step: 'One', status: 'in_progress', activeText: 'Doing one' },
    { step: 'Two', status: 'pending' },
  ]);
  expect(call('TaskUpdate', { taskId: '4', status: 'deleted' })).toHaveLength(1);
  expect(call('TaskUpdate', { taskId: 'unknown' })).toBeNull();
  expect(call('TodoWrite', { todos: [{ content: 'New', status: 'completed' }, 'odd'] })).toEqual([
    { step: 'New', status: 'completed' },
  ]);
  expect(call('Read', {})).toBeNull();
});

test('subagents of Claude end once, those in the background after their turn', () => {
  const state = newClaudeSubagentState();
  const start = (id: string, input: object) => foldClaudeSubagentCall(state, 'turn', { id, name: 'Agent', input }, 'start');
  start('front', { description: 'Look', prompt: `Use ${SECRET}` });
  start('back', { subagent_type: 'explorer', run_in_background: true });
  expect(start('front', {})).toBeNull();
  const content = Array.from({ length: 45 }, (_, index) => ({
    type: 'tool_use',
    id: `t${index}`,
    name: 'Bash',
    input: { command: `echo ${SECRET} ${index}` },
  }));
  const [front] = foldClaudeSubagentMessage(state, 'front', 'message', { content })!.subagents;
  expect(front).toMatchObject({ title: 'Look', prompt: 'Use [redacted]', steps: { length: 40 } });
  expect(front!.steps[0]).toEqual({ id: 't5', kind: 'command', text: 'echo [redacted] 5' });
  expect(foldClaudeSubagentMessage(state, 'front', 'message', { content: [{ type: 'thinking', thinking: ' ' }] })).toBeNull();

  expect(foldClaudeSubagentResult(state, 'back', { result: { isAsync: true }, isError: false, text: '' }, 'now')).toBeNull();
  expect(endClaudeSubagentTurn(state, 'turn', 'end')?.subagents.map(({ status }) => status)).toEqual(['stopped', 'running']);
  const ended = foldClaudeTaskMessage(
    state,
    { type: 'system', subtype: 'task_notification', tool_use_id: 'back', status: 'completed', summary: 'Found it' },
    'later',
  );
  expect(ended).toMatchObject({
    turnId: 'turn',
    subagents: [{ endedAt: 'end' }, { title: 'explorer', status: 'completed', endedAt: 'later', steps: [{ text: 'Found it' }] }],
  });
  expect(stopClaudeSubagents(state, 'never')).toEqual([]);
});
