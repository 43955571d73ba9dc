/** The fields of a form that a program or an MCP server asks the person to fill in. */
import type { AgentPromptOption } from '@tevu/contracts/prompts';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { isSecretName } from '../../core/logging/secret-names.ts';

/** The choices of a field; null for one that takes any text. */
export const elicitationOptions = (field: DynamicRecord): AgentPromptOption[] | null => {
  if (field.type === 'array' && isDynamicRecord(field.items)) return elicitationOptions(field.items);
  const plain = (label: string): AgentPromptOption => ({ label, description: '' });
  if (Array.isArray(field.oneOf)) {
    return field.oneOf.filter(isDynamicRecord).flatMap(({ const: value, title, description }) => {
      if (!isString(value) || value === '') return [];
      return [{ label: isString(title) ? title : value, description: isString(description) ? description : '' }];
    });
  }
  if (Array.isArray(field.enum)) return field.enum.filter(isString).map(plain);
  return field.type === 'boolean' ? ['Yes', 'No'].map(plain) : null;
};

export const isSecretField = (id: string, { format, title }: DynamicRecord): boolean =>
  format === 'password' || isSecretName(id) || (isString(title) && isSecretName(title.replaceAll(' ', '_')));

/** The answers of the person in the type that the field asks for. */
export const elicitationValue = (field: DynamicRecord, answers: readonly string[]): unknown => {
  const [answer = ''] = answers;
  if (field.type === 'array') return answers;
  if (field.type === 'boolean') return ['yes', 'true', '1'].includes(answer.toLowerCase());
  const choices = Array.isArray(field.oneOf) ? field.oneOf.filter(isDynamicRecord) : [];
  const choice = choices.find((one) => (one.title ?? one.const) === answer);
  if (choice) return choice.const ?? answer;
  const isNumeric = (field.type === 'number' || field.type === 'integer') && answer.trim() !== '';
  return isNumeric && Number.isFinite(Number(answer)) ? Number(answer) : answer;
};
