/** Tools that put something in front of the person and answer once the person did. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { UI_ACTION_STYLES, UI_BLOCK_LIMITS } from '@tevu/contracts/ui-blocks';
import * as z from 'zod';
import { date, filled, id, tool } from './tool-definition.ts';

const label = filled(UI_BLOCK_LIMITS.label);
const title = filled(UI_BLOCK_LIMITS.title);
const partId = id.describe('Unique in the block. Comes back in the answer.');
const optionTexts = (maximum: number) => z.array(label).min(1).max(maximum);

const question = z.strictObject({
  id: id.optional().describe('Comes back with the answer.'),
  header: z.string().max(INPUT_LIMITS.promptHeader).optional().describe('A few words above the question.'),
  question: filled(INPUT_LIMITS.promptQuestion),
  options: z
    .array(
      z.strictObject({
        label: filled(INPUT_LIMITS.promptOptionLabel),
        description: z.string().max(INPUT_LIMITS.promptOptionDescription).optional(),
        recommended: z.boolean().optional().describe('The answer that you would choose. At most one per question.'),
      }),
    )
    .max(INPUT_LIMITS.promptOptions)
    .optional()
    .describe('Leave out for an answer in words.'),
  multiSelect: z.boolean().optional().describe('Several options may be chosen.'),
  isSecret: z.boolean().optional().describe('The answer is hidden in the chat.'),
});

const confirmRow = z.union([
  z.strictObject({ label, value: z.string().max(UI_BLOCK_LIMITS.text) }),
  z.strictObject({ label, select: partId, options: optionTexts(UI_BLOCK_LIMITS.selectOptions) }),
]);
const required = z.boolean().optional();
const typed = {
  id: partId,
  label,
  required,
  placeholder: label.optional(),
  value: z.string().max(UI_BLOCK_LIMITS.fieldValue).optional(),
};
const picked = (maximum: number) => ({
  id: partId,
  required,
  options: optionTexts(maximum),
  label: label.optional(),
  value: label.optional(),
});
const formField = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('text'), ...typed, secret: z.boolean().optional().describe('Hides what is typed.') }),
  z.strictObject({ kind: z.literal('textarea'), ...typed }),
  z.strictObject({ kind: z.literal('select'), ...picked(UI_BLOCK_LIMITS.selectOptions) }),
  z.strictObject({ kind: z.literal('segmented'), ...picked(UI_BLOCK_LIMITS.segmentedOptions) }),
  z.strictObject({ kind: z.literal('date'), id: partId, required, label, value: date.optional() }),
]);

const uiBlock = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('confirm'),
    title,
    actions: z
      .array(
        z.strictObject({
          id: partId,
          label,
          style: z.enum(UI_ACTION_STYLES).optional(),
          confirm: z.boolean().optional().describe('Asks once more before it counts.'),
        }),
      )
      .min(1)
      .max(UI_BLOCK_LIMITS.actions),
    danger: z.boolean().optional().describe('What follows cannot be undone.'),
    confirmHold: z.number().int().min(UI_BLOCK_LIMITS.holdMinMs).max(UI_BLOCK_LIMITS.holdMaxMs).optional(),
    fields: z.array(confirmRow).max(UI_BLOCK_LIMITS.confirmFields).optional(),
    preview: filled(UI_BLOCK_LIMITS.preview).optional(),
  }),
  z.strictObject({
    type: z.literal('quick_replies'),
    title: title.optional(),
    options: z
      .array(z.strictObject({ id: partId, label }))
      .min(1)
      .max(UI_BLOCK_LIMITS.quickReplies),
    allowText: z.boolean().optional(),
  }),
  z.strictObject({
    type: z.literal('choice'),
    title,
    options: z
      .array(
        z.strictObject({ id: partId, label, meta: filled(UI_BLOCK_LIMITS.meta).optional(), selected: z.boolean().optional() }),
      )
      .min(1)
      .max(UI_BLOCK_LIMITS.choiceOptions),
    multiple: z.boolean().optional(),
    submit: label.optional(),
  }),
  z.strictObject({
    type: z.literal('form'),
    title,
    fields: z.array(formField).min(1).max(UI_BLOCK_LIMITS.formFields),
    submit: label.optional(),
  }),
]);

const apiKeyName = z
  .string()
  .regex(/^[A-Z_][A-Z0-9_]{0,63}$/)
  .describe('The environment variable name of the key, such as OPENAI_API_KEY: A-Z, 0-9 and _, up to 64 characters.');

export const questionTools = {
  ask_user: tool(
    'Asks the user one or more questions and waits for the answers. Ask only what you cannot find out yourself, and mark the answer that you recommend.',
    { questions: z.array(question).min(1).max(INPUT_LIMITS.promptQuestions) },
  ),
  ask_ui: tool(
    'Shows the user a card with buttons, quick replies, a choice or a form, and waits for the answer. For a plain question use ask_user.',
    { block: uiBlock, blockId: id.optional() },
  ),
  acknowledge_request: tool(
    'Shows your plan for a larger request before you start. The user can start, change or cancel it; after a short while it starts by itself.',
    {
      message: title.describe('What you understood, in the user’s language.'),
      steps: z
        .array(z.strictObject({ label, step: filled(UI_BLOCK_LIMITS.text) }))
        .min(1)
        .max(UI_BLOCK_LIMITS.confirmFields),
      startLabel: label.describe('The button that starts the plan.'),
      cancelLabel: label,
      alternativeLabel: label.optional().describe('A button for another way to do it.'),
    },
  ),
  start_new_chat: tool(
    'Begins your chat with the user anew once your turn has ended: you forget what was said, and the user still sees it. First save what you must know later.',
    {},
  ),
  request_api_key: tool(
    'Asks the user for an API key that you need. It is saved for you as an environment variable; you never see it.',
    {
      name: apiKeyName,
      title: title.describe('What the key is for, in the user’s language, such as OpenAI API key for the image script.'),
      placeholder: label.optional().describe('How such keys usually begin. Never a real key.'),
      submit: label.optional().describe('The submit button label.'),
    },
  ),
  list_api_keys: tool('Lists the API keys that are saved for you: their names only.', {}),
  remove_api_key: tool('Removes an API key that is saved for you.', { name: apiKeyName }),
};
