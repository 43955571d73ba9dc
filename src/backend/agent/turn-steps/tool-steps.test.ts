import { legacyOf } from '@tevu/contracts/legacy-names';
import { expect, test } from 'vitest';
import { registerSecretValue } from '../../core/logger.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import { commandText, computerUseCommandText, executeCommand, namedConsentTool } from './command-text.ts';
import { isTevuCoordinationCall } from './coordination-calls.ts';
import { toolSteps } from './tool-steps.ts';

const SECRET = 'correct-horse-battery-staple';
registerSecretValue(SECRET);

const item = (type: string, more: object = {}): ThreadItem => ({ id: 'item', type, ...more });
const bridge = (name: string, given: object = {}) =>
  item('toolCall', { name: 'mcp__tevu__tool_call', arguments: { name, arguments: given } });

test.each<[string, ThreadItem, object | null]>([
  ['a command', item('commandExecution', { command: 'ls' }), { action: 'command', toolName: 'commandExecution' }],
  ['an edit', item('fileChange', { changes: [{ path: '/a.md' }] }), { action: 'edit', target: '/a.md' }],
  [
    'a file that Claude reads',
    item('toolCall', { name: 'Read', target: '/a\n.md' }),
    { action: 'read', toolName: 'Read', target: '/a .md' },
  ],
  ['an ACP tool by its kind, not its title', item('toolCall', { name: 'Read all', toolKind: 'execute' }), { action: 'command' }],
  [
    'a tool of an MCP server',
    item('mcpToolCall', { server: 'files', tool: 'list' }),
    { action: 'tool', toolName: 'list', target: 'files · list' },
  ],
  ['the same as Claude names it', item('toolCall', { name: 'mcp__files__list' }), { toolName: 'list', target: 'files · list' }],
  ['a message to a teammate', bridge('tevu.send_message', { recipientAgentIds: ['ann'] }), { action: 'message', target: null }],
  ['a secret in its target', item('webSearch', { query: `who is ${SECRET}?` }), { action: 'web', target: 'who is [redacted]?' }],
  ['the browser', item('dynamicToolCall', { namespace: legacyOf('tevu_browser'), tool: 'click' }), null],
  ['a memory through the bridge', bridge('tevu.remember'), null],
  ['a skill', item('toolCall', { name: 'Skill', skill: 'review' }), null],
  ['an answer', item('agentMessage', { text: 'Hi' }), null],
])('the row of %s', (_what, step, info) => {
  const row = toolSteps.toolStepInfo(step);
  if (info === null) expect(row).toBeNull();
  else expect(row).toMatchObject(info);
  expect(toolSteps.toolProgressText(step, false) === null).toBe(step.type === 'agentMessage');
});

test.each([
  ['read_page', { url: 'https://example.org:8080/a?key=1' }, 'example.org:8080'],
  ['search_files', { query: 'q'.repeat(80) }, `“${'q'.repeat(60)}”`],
  ['image_convert', { path: '/a/b/photo.heic', format: 'png', maxEdge: 1024 }, 'photo.heic → png, 1024 px'],
  ['image_convert', { path: 'photo.heic' }, 'photo.heic'],
])('what %s works on', (tool, given, detail) => {
  expect(toolSteps.toolTraceDetail(item('dynamicToolCall', { tool, arguments: given }))).toMatchObject({ tool, detail });
});

test('an approval shows the whole command, however it is wrapped, but no saved secret', () => {
  const commands = [
    { command: ['bash', '-lc', 'echo hi'] },
    { command: ['/bin/zsh', '-c', 'ls'] },
    { command: ['python3', '-c', 'print(1)'] },
    { command: `/bin/bash -lc 'git commit -m "It'"'"'s done" && echo $HOME'` },
    { command: '/bin/bash -lc "echo \\$HOME | tee \'a b\'"' },
    { command: `/tmp/mine/bash -lc 'ls'` },
    { command: ['/tmp/mine/bash', '-lc', 'ls'] },
    { command: `bash -lc 'ls' $(rm -rf ~)` },
    { command: 'bash -lc "$(rm -rf ~)"' },
    { cmd: 'make', cwd: '/elsewhere', with_escalated_permissions: true, timeout: 9 },
    { command: `login "$(cat ${SECRET})"` },
    { script: 'hidden' },
  ];
  expect(commands.map(executeCommand)).toEqual([
    'echo hi',
    'ls',
    'python3 -c print(1)',
    `git commit -m "It's done" && echo $HOME`,
    `echo $HOME | tee 'a b'`,
    `/tmp/mine/bash -lc 'ls'`,
    '/tmp/mine/bash -lc ls',
    `bash -lc 'ls' $(rm -rf ~)`,
    'bash -lc "$(rm -rf ~)"',
    'make\ncwd: /elsewhere\nwith_escalated_permissions: true',
    'login "$(cat [redacted])"',
    '{"script":"hidden"}',
  ]);
  expect([commandText({ command: 'ls' }), commandText({}), commandText(null)]).toEqual(['ls', null, null]);
  expect(computerUseCommandText('mcp__computer-use__click', { target: { pid: 42, window_id: 7 } })).toBe(
    'computer_use click pid=42 window_id=7',
  );
  expect(namedConsentTool({ message: 'Allow to run tool `write`?' })).toBe('write');
  expect(namedConsentTool({ _meta: { tool_name: ' read ' }, message: 'Run tool "write"' })).toBe('read');
});

const wrapped = (depth: number, inner: unknown): unknown =>
  depth === 0 ? inner : { name: 'mcp__tevu__tool_call', arguments: JSON.stringify(wrapped(depth - 1, inner)) };
const send = { name: 'tevu.send_message', arguments: { text: 'Hi', paths: [] } };
test.each<[string, string, unknown, boolean]>([
  ['its own name', 'mcp__tevu__send_message', { text: 'Hi' }, true],
  ['a bare name, which may be that of another server', 'send_message', { text: 'Hi' }, false],
  ['the name of another server', 'mcp__mail__send_message', { text: 'Hi' }, false],
  ['files that it would read', 'tevu.send_message', { paths: ['/etc/passwd'] }, false],
  ['the bridge', 'tevu.tool_call', send, true],
  ['the bridge around files', 'tevu.tool_call', { name: 'send_message', arguments: { paths: ['/a'] } }, false],
  ['the bridge around the browser', 'tevu.tool_call', { name: 'tevu_browser.click', arguments: {} }, false],
  ['three more envelopes', 'tevu.tool_call', wrapped(3, send), true],
  ['four more envelopes', 'tevu.tool_call', wrapped(4, send), false],
  ['a tool that changes the computer', 'tevu.create_skill', {}, false],
])('a call needs no approval by %s: %s', (_why, name, input, isFree) => {
  expect(isTevuCoordinationCall(name, input)).toBe(isFree);
});
