/** What a program asks the person: permission for a tool, or the fields of a form. */
import { type DynamicRecord, isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { elicitationOptions, elicitationValue, isSecretField } from '../elicitation-fields.ts';
import { commandOfToolCall, fileChangePaths, fileChangesOfToolCall, isFileChange } from './acp-tool-items.ts';

// Permissions.

export interface AskedApproval {
  readonly method: 'item/commandExecution/requestApproval' | 'item/fileChange/requestApproval';
  readonly params: DynamicRecord;
}

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});

/** All that a tool which runs no command is given, so that nobody allows it unseen. */
const toolText = ({ kind, name, rawInput, title }: DynamicRecord): string => {
  // The first filled text names the tool, with the title before the name and the name before the
  // kind.
  const called = [title, name, kind].find((text) => isString(text) && text.trim() !== '') ?? 'tool';
  // Missing input and an empty object add nothing. The title "Fetch" with { url: 'x' } gives
  // "Fetch", a line break and the indented JSON.
  const given = rawInput === undefined || rawInput === null ? '' : JSON.stringify(rawInput, null, 2);
  return given === '' || given === '{}' ? String(called) : `${called}\n${given}`;
};

/** Nothing of the program's own parameters is passed on as it is: some of them would grant rights. */
export const approvalOfToolCall = (call: DynamicRecord, cwd: string): AskedApproval => {
  const { title, toolCallId } = call;
  const command = commandOfToolCall(call);
  const place = { itemId: toolCallId, cwd };
  // A command goes first: a call of an editing kind that also carries a command is asked about as
  // a command, so the person sees what would run.
  if (command === null && isFileChange(call)) {
    const [paths, changes] = [fileChangePaths(call), fileChangesOfToolCall(call)];
    // The title stands in as the reason only when the call has no diffs to show.
    const reason = changes.length === 0 && isString(title) ? { reason: title } : {};
    return {
      method: 'item/fileChange/requestApproval',
      params: { ...place, ...reason, paths, ...(changes.length > 0 && { changes }) },
    };
  }
  return { method: 'item/commandExecution/requestApproval', params: { ...place, command: command ?? toolText(call) } };
};

/**
 * The order is the preference: the option for one time is taken before the lasting one, so an
 * answer reaches no further than it must.
 */
const OFFERS = { accept: ['allow_once', 'allow_always'], decline: ['reject_once', 'reject_always'] } as const;

/** One of the options that the program offered. Their ids differ everywhere, so their kinds count. */
export const permissionOutcome = (options: unknown, decision: 'accept' | 'decline'): object => {
  const offered = Array.isArray(options) ? options.filter(isDynamicRecord) : [];
  // Searches by the order in OFFERS and not by the program's order. If allow_always is listed
  // before allow_once, accept still picks allow_once.
  const chosen = OFFERS[decision]
    .map((kind) => offered.find((option) => option.kind === kind))
    .find((option) => option !== undefined);
  // With no option of a fitting kind the outcome is cancelled, for an accept as well, because no
  // id may be made up.
  return { outcome: chosen ? { outcome: 'selected', optionId: chosen.optionId } : { outcome: 'cancelled' } };
};

// Forms.

const FALLBACK_ID = 'response';

export const elicitationQuestions = (params: DynamicRecord): DynamicRecord[] => {
  const fields = Object.entries(recordOf(recordOf(params.requestedSchema).properties));
  const message = isString(params.message) && params.message.trim() !== '' ? params.message : null;
  // A request without fields still becomes one question. Its id must be the one that
  // elicitationAnswer looks for when it finds no fields either.
  if (fields.length === 0) {
    return [{ id: FALLBACK_ID, header: 'ACP', question: message ?? 'ACP needs confirmation.', isSecret: false, options: null }];
  }
  return fields.map(([id, value]) => {
    const field = recordOf(value);
    return {
      id,
      header: isString(field.title) ? field.title : id,
      question: isString(field.description) ? field.description : (message ?? 'ACP needs more information.'),
      isSecret: isSecretField(id, field),
      options: elicitationOptions(field),
      ...(field.type === 'array' && { multiSelect: true }),
    };
  });
};

export const elicitationAnswer = (params: DynamicRecord, reply: unknown): object => {
  const { answers } = recordOf(reply);
  // A reply without a record of answers declines the form.
  if (!isDynamicRecord(answers)) return { action: 'decline' };
  const fields = recordOf(recordOf(params.requestedSchema).properties);
  // The ids are worked out again from the same params as in elicitationQuestions, so both must
  // derive them in the same way.
  const ids = Object.keys(fields).length > 0 ? Object.keys(fields) : [FALLBACK_ID];
  const content = ids.flatMap((id): [string, unknown][] => {
    const { answers: given } = recordOf(ownValue(answers, id));
    // Empty strings count as unanswered, and a field with nothing left is omitted from the
    // content.
    const texts = Array.isArray(given) ? given.filter((text): text is string => isString(text) && text !== '') : [];
    if (texts.length === 0) return [];
    const field = ownValue(fields, id);
    // The fallback question has no schema to convert by, so its first text is passed on as it is.
    return [[id, isDynamicRecord(field) ? elicitationValue(field, texts) : texts[0]]];
  });
  // One answered field is enough to accept, even if others stayed empty; with none the form is
  // declined.
  return content.length > 0 ? { action: 'accept', content: Object.fromEntries(content) } : { action: 'decline' };
};
