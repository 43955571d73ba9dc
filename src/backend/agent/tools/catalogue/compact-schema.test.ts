import { expect, test } from 'vitest';
import { BUILTIN_TOOL_CATALOG } from './catalogue.ts';
import { compact } from './compact-schema.ts';

const branch = (kind: string, properties: object, required: string[] = []) => ({
  type: 'object',
  properties: { kind: { type: 'string', const: kind }, ...properties },
  required: ['kind', ...required],
  additionalProperties: false,
});
const text = { type: 'string' };
const count = { type: 'integer' };

test.each([
  [
    'what says nothing goes',
    { $schema: 'x', type: 'integer', minimum: Number.MIN_SAFE_INTEGER, maximum: Number.MAX_SAFE_INTEGER, default: () => 1 },
    { type: 'integer' },
  ],
  ['a bound that says something stays', { minimum: 0, list: [null, undefined, [1]] }, { minimum: 0, list: [null, [1]] }],
  [
    'records told apart by a tag become one',
    {
      oneOf: [branch('a', { shared: text, own: text }, ['shared']), branch('b', { shared: text, own: count }, ['shared'])],
      description: 'One',
    },
    {
      type: 'object',
      properties: { kind: { type: 'string', enum: ['a', 'b'] }, shared: text, own: { anyOf: [text, count] } },
      required: ['kind', 'shared'],
      additionalProperties: false,
      description: 'One',
    },
  ],
  [
    'others stay apart',
    { anyOf: [{ anyOf: [branch('a', {}), branch('a', { x: text })] }, count] },
    { anyOf: [branch('a', {}), branch('a', { x: text }), count] },
  ],
])('%s', (_case, schema, short) => expect(compact(schema)).toEqual(short));

test('every tool of the catalogue has a name of its own and a schema that a model can read', () => {
  expect(new Set(BUILTIN_TOOL_CATALOG.map(({ name }) => name)).size).toBe(BUILTIN_TOOL_CATALOG.length);
  for (const { name, inputSchema } of BUILTIN_TOOL_CATALOG) {
    expect(inputSchema, name).toMatchObject({ type: 'object', additionalProperties: false });
    expect(JSON.stringify(inputSchema).length, name).toBeLessThan(5000);
  }
});
