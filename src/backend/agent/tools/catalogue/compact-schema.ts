/** Makes argument schemas short before a model reads them. */
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

const isPlainRecord = (value: unknown): value is DynamicRecord =>
  isDynamicRecord(value) && [Object.prototype, null].includes(Object.getPrototypeOf(value));
const textOf = (value: unknown): string => JSON.stringify(value);

/** Every whole number has these bounds. */
const isSafeIntegerBound = (key: string, value: unknown): boolean =>
  (key === 'minimum' && value === Number.MIN_SAFE_INTEGER) || (key === 'maximum' && value === Number.MAX_SAFE_INTEGER);

type ObjectBranch = DynamicRecord & { readonly properties: DynamicRecord };
const isObjectBranch = (branch: unknown): branch is ObjectBranch =>
  isDynamicRecord(branch) && branch.type === 'object' && isDynamicRecord(branch.properties);
const isBareAnyOf = (schema: unknown): schema is { readonly anyOf: unknown[] } =>
  isDynamicRecord(schema) && Object.keys(schema).length === 1 && Array.isArray(schema.anyOf);
const tagValue = (schema: unknown): string | null => (isDynamicRecord(schema) && isString(schema.const) ? schema.const : null);
const requiredOf = ({ required }: DynamicRecord): string[] => (Array.isArray(required) ? required.filter(isString) : []);

const tagOf = (branches: readonly ObjectBranch[]): string | undefined =>
  Object.keys(branches[0]?.properties ?? {}).find((key) => {
    const values = branches.map(({ properties }) => (Object.hasOwn(properties, key) ? tagValue(properties[key]) : null));
    return !values.includes(null) && new Set(values).size === values.length;
  });

/** One object for records that a tag tells apart; undefined when nothing does. */
export const mergeTaggedObjects = (branches: readonly unknown[]): DynamicRecord | undefined => {
  if (branches.length < 2 || !branches.every(isObjectBranch)) return undefined;
  const tag = tagOf(branches);
  if (tag === undefined) return undefined;
  const kept = new Map<string, unknown[]>();
  for (const { properties } of branches) {
    for (const [name, schema] of Object.entries(properties)) {
      const schemas = kept.get(name) ?? [];
      if (name !== tag && !schemas.some((one) => textOf(one) === textOf(schema))) kept.set(name, [...schemas, schema]);
    }
  }
  const properties = Object.fromEntries(
    [...kept].map(([name, schemas]) => [name, schemas.length === 1 ? schemas[0] : { anyOf: schemas }]),
  );
  const [first, ...others] = branches.map(requiredOf);
  return {
    type: 'object',
    properties: { [tag]: { type: 'string', enum: branches.map((branch) => tagValue(branch.properties[tag])) }, ...properties },
    required: [tag, ...(first ?? []).filter((name) => name !== tag && others.every((names) => names.includes(name)))],
    ...(branches.every(({ additionalProperties }) => additionalProperties === false) && { additionalProperties: false }),
  };
};

export const compact = (value: unknown): unknown => {
  if (value === null || ['boolean', 'number', 'string'].includes(typeof value)) return value;
  if (Array.isArray(value)) return value.map(compact).filter((item) => item !== undefined);
  if (!isPlainRecord(value)) return undefined;
  const entries = Object.entries(value)
    .filter(([key, entry]) => key !== '$schema' && !isSafeIntegerBound(key, entry))
    .map(([key, entry]) => [key, compact(entry)] as const)
    .filter(([, entry]) => entry !== undefined);
  const schema: DynamicRecord = Object.fromEntries(entries);
  if (Array.isArray(schema.anyOf))
    schema.anyOf = schema.anyOf.flatMap((branch: unknown) => (isBareAnyOf(branch) ? branch.anyOf : [branch]));
  const union = ['oneOf', 'anyOf'].find((key) => Array.isArray(schema[key]));
  const merged = union === undefined ? undefined : mergeTaggedObjects(schema[union] as unknown[]);
  if (union === undefined || merged === undefined || textOf(merged).length >= textOf(schema[union]).length) return schema;
  const { [union]: _merged, ...rest } = schema;
  return { ...merged, ...rest };
};
