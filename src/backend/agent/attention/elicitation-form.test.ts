import { expect, test } from 'vitest';
import { elicitationForm, mcpToolCallConsent } from './elicitation-form.ts';

const declined = { action: 'decline', content: null, _meta: null };
const accepted = (content: object, _meta: object | null = null) => ({ action: 'accept', content, _meta });
const form = (properties: object, required: string[] = []) => ({
  message: 'Details?',
  requestedSchema: { properties, required },
});
const consent = (_meta: object | null = null) => ({
  message: 'May it?',
  serverName: 'mail',
  _meta,
  ...{ requestedSchema: { properties: {} } },
});
const sizes = {
  oneOf: [
    { const: 's', title: 'Small' },
    { const: 'l', title: 'Large' },
  ],
};

test.each([
  ['a leave, given once', consent(), { decision: ['Allow'] }, accepted({})],
  ['given for good', consent({ persist: ['always'] }), { decision: ['Always allow'] }, accepted({}, { persist: 'always' })],
  ['given for good where that was not offered', consent(), { decision: ['Always allow'] }, { ...declined, action: 'cancel' }],
  ['refused', consent(), { decision: ['Don’t allow'] }, declined],
  ['not answered', consent(), {}, { ...declined, action: 'cancel' }],
  [
    'a form, each value in its own type',
    form({
      size: sizes,
      gift: { type: 'boolean' },
      count: { type: 'integer' },
      word: { type: 'number' },
      tags: { type: 'array' },
    }),
    { size: ['Large'], gift: ['YES'], count: ['12'], word: ['many'], tags: ['a', 'b'] },
    accepted({ size: 'l', gift: true, count: 12, word: 'many', tags: ['a', 'b'] }),
  ],
  ['a form without what it needs', form({ size: sizes, name: {} }, ['name']), { size: ['Small'] }, declined],
  ['a form that was skipped', form({ name: {} }), { name: [] }, declined],
])('%s', (_case, params, answers, reply) => {
  expect(elicitationForm(params)?.answer(answers).reply).toEqual(reply);
});

test('shows what a tool would be called with, hides secrets, and takes no other kind of request', () => {
  const call = consent({ codex_approval_kind: 'mcp_tool_call', tool_params_display: [{ name: 'to', value: 'bob@example.org' }] });
  expect(mcpToolCallConsent(call)).toBe(true);
  expect(elicitationForm(call)?.questions[0]?.question).toBe('May it?\nto: bob@example.org');
  expect(elicitationForm(form({ api_key: { title: 'Key' } }))?.questions).toMatchObject([
    { header: 'Key', isSecret: true, options: null },
  ]);
  const refused = [
    { ...consent(), mode: 'url' },
    { ...consent(), message: ' ' },
    { message: 'No schema' },
    form({ a: { enum: Array(6).fill('x') } }),
  ];
  expect(refused.map(elicitationForm)).toEqual([null, null, null, null]);
});
