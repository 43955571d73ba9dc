/** What the application tells its pages about itself, and what they may ask it to change. */
import { AGENT_PROVIDERS, type AgentDefaults, agentDefaults, type BusyMessageMode, busyMessageMode, modelId } from './agents.ts';
import { type AppAppearancePreference, appAppearancePreference, isAppAppearance } from './app-appearance.ts';
import { type AppLanguage, isAppLanguage } from './app-language.ts';
import {
  anyText,
  boolean,
  type Decoder,
  decoder,
  identifier,
  list,
  nullable,
  oneOf,
  optional,
  REFUSED,
  type RecordRule,
  type Rule,
  record,
  type TypeOf,
  text,
  when,
  where,
} from './decoder-kit.ts';
import { safeBrowserUrl } from './external-links.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import {
  type AppInterfaceSizePreference,
  appInterfaceSizePreference,
  type KeptBehavior,
  type QuestionAutoPickPreference,
  questionAutoPickPreference,
} from './preferences.ts';
import { type DynamicRecord, isBoolean, isDynamicRecord, isOneOf } from './runtime-values.ts';
import { READY_TOOL_NAMES, type ReadyToolSettings } from './turn-records.ts';

/** Names the field that does not fit, in words where its key reads badly. */
const namingDecoder =
  <T>(rule: RecordRule<T>, label: string, names: Readonly<Record<string, string>> = {}): Decoder<T> =>
  (value) => {
    // `read` answers with the value or with the mark `REFUSED` and does not throw, so the mark is
    // compared by identity: a decoded null or false would still count as a result.
    const result = rule.read(value);
    if (result !== REFUSED) return result;
    // Asked only after a refusal. Null means that no single field can be blamed, and the message
    // falls back to `label`. A field with an entry in `names` is called by that; the others go by
    // their key.
    const field = rule.refusedField(value);
    throw new Error(`Invalid ${field === null ? label : (names[field] ?? field)}.`);
  };

/**
 * These keys also serve as the words of the error messages, so renaming a field changes what a
 * refusal says unless `names` has an entry for it.
 */
const appInfo = record({
  platform: oneOf(['darwin', 'win32', 'linux']),
  variant: oneOf(['production', 'dev', 'preview']),
  channel: oneOf(['prod', 'internal']),
  /** Of the source code that it was built from. */
  commit: text(40),
  analyticsCaptureUrl: optional(anyText),
  name: anyText,
  version: anyText,
});
export interface AppInfo extends TypeOf<typeof appInfo> {}
/**
 * A refused `analyticsCaptureUrl` reads 'Invalid analytics capture URL.', while a refused `commit`
 * has no entry and reads 'Invalid commit.'.
 */
export const decodeAppInfo: Decoder<AppInfo> = namingDecoder(appInfo, 'app info', {
  analyticsCaptureUrl: 'analytics capture URL',
});

/**
 * Both preferences may be null here, also while `completed` is true: the rule does not tie the
 * three fields together.
 */
const setupState = record({
  preferredProvider: nullable(oneOf(AGENT_PROVIDERS)),
  preferredModel: nullable(modelId),
  completed: boolean,
});
/** Whether the first-run questions were answered, and what was chosen there. */
export interface AppSetupState extends TypeOf<typeof setupState> {}
export const decodeAppSetupState: Decoder<AppSetupState> = namingDecoder(setupState, 'setup state');

/**
 * Narrower than the kept state: the provider may not be null, the model still may, and `completed`
 * is not the page's to send.
 */
export interface AppSetup {
  readonly preferredProvider: (typeof AGENT_PROVIDERS)[number];
  readonly preferredModel: AppSetupState['preferredModel'];
}
/**
 * Checked by hand and not through a record rule, so that each failure has a sentence of its own.
 * The first failure wins: the shape, then the provider, then the model.
 */
export const decodeSetupInput: Decoder<AppSetup> = (value) => {
  if (!isDynamicRecord(value)) throw new Error('Setup input is required.');
  const { preferredProvider, preferredModel } = value;
  if (!isOneOf(preferredProvider, AGENT_PROVIDERS)) throw new Error('Unknown provider.');
  if (preferredModel !== null && !modelId.is(preferredModel)) throw new Error('Unknown model.');
  // Built anew from the two checked fields, so further keys of the input go no further.
  return { preferredProvider, preferredModel };
};

/**
 * Reads the whole preference; the decoder after it reads a change, in which one of the two fields
 * may be missing.
 */
export const decodeAppAppearancePreference: Decoder<AppAppearancePreference> = namingDecoder(
  appAppearancePreference,
  'appearance preference',
  { transparentWindow: 'transparent window' },
);
export const decodeAppearanceChange: Decoder<Partial<AppAppearancePreference>> = (value) => {
  // Anything but a record counts as an empty change. Null or a string thus ends in 'Appearance is
  // required.' and not in a failed destructuring.
  const { appearance, transparentWindow } = isDynamicRecord(value) ? value : {};
  // Compared with undefined and not by truthiness, since `{ transparentWindow: false }` is a
  // complete change.
  if (appearance === undefined && transparentWindow === undefined) throw new Error('Appearance is required.');
  if (appearance !== undefined && !isAppAppearance(appearance)) throw new Error('Appearance is invalid.');
  if (transparentWindow !== undefined && !isBoolean(transparentWindow)) {
    throw new Error('Transparent window must be true or false.');
  }
  // A field that was not sent is left out and not set to undefined, so spreading the result over a
  // full preference keeps the old value. `transparentWindow` needs the comparison because false
  // would otherwise be dropped: `{ transparentWindow: false }` comes out as it went in.
  return { ...(appearance && { appearance }), ...(transparentWindow !== undefined && { transparentWindow }) };
};

/**
 * `when` makes a rule of the plain predicate. `system` passes as well as a locale, so a reader of
 * the preference still has to resolve it to a language.
 */
const languagePreference = record({ language: when(isAppLanguage) });
export const decodeAppLanguagePreference: Decoder<{ language: AppLanguage }> = decoder(languagePreference, 'Invalid language.');
export const decodeAppInterfaceSizePreference: Decoder<AppInterfaceSizePreference> = decoder(
  appInterfaceSizePreference,
  'Invalid interface size.',
);

export const decodeQuestionAutoPick: Decoder<QuestionAutoPickPreference> = decoder(
  questionAutoPickPreference,
  'Invalid question auto-pick.',
);
/**
 * Takes the same shape as the decoder above, but splits the refusal in two, so that the sender
 * learns which part is wanting.
 */
export const decodeQuestionAutoPickInput: Decoder<QuestionAutoPickPreference> = (value) => {
  if (!isDynamicRecord(value) || !isBoolean(value.enabled)) throw new Error('Question auto-pick is required.');
  const preference = questionAutoPickPreference.read(value);
  // `enabled` is known to be a boolean by now, so what the rule still refuses is put down to the
  // minutes.
  if (preference === REFUSED) throw new Error('Question auto-pick minutes are required.');
  return preference;
};

/** One or more of some switches; those that are left out keep their place. */
const switchesDecoder =
  <Name extends string>(names: readonly Name[], sentence: string): Decoder<Partial<Record<Name, boolean>>> =>
  (value) => {
    // A value that is no record becomes an empty one and fails below with the same `sentence` as a
    // change without switches.
    const switches: DynamicRecord = isDynamicRecord(value) ? value : {};
    // The known names lead, not the keys of the input: a key outside `names` is passed over, and a
    // switch that is explicitly undefined counts as left out. Null does not, so it reaches the
    // boolean check and is refused.
    const chosen = names.filter((name) => switches[name] !== undefined);
    // One bad switch refuses the whole change, so nothing is half applied: `{ keepAwake: true,
    // launchAtLogin: 'yes' }` throws. The length is tested first because `every` is true for an
    // empty list.
    if (chosen.length === 0 || !chosen.every((name) => isBoolean(switches[name]))) throw new Error(sentence);
    // Holds the chosen switches alone: `{ keepAwake: false, other: 1 }` becomes `{ keepAwake:
    // false }`.
    return Object.fromEntries(chosen.map((name) => [name, switches[name]])) as Partial<Record<Name, boolean>>;
  };
export const decodeAgentDefaults: Decoder<AgentDefaults> = decoder(agentDefaults, 'Invalid agent defaults.');
/**
 * The names are written out, and the partial type does not demand a complete list. A switch that
 * is added to `AgentDefaults` has to be added here too, or a change of it is dropped, or refused
 * when it comes alone.
 */
export const decodeAgentDefaultsChange: Decoder<Partial<AgentDefaults>> = switchesDecoder(
  ['allowAutomation', 'allowNewChat', 'quickAcknowledgement'],
  'Invalid agent defaults.',
);
export const decodeBusyMessageModePreference: Decoder<{ mode: BusyMessageMode }> = decoder(
  record({ mode: busyMessageMode }),
  'Invalid busy message mode.',
);
/**
 * Each switch is optional, so that a page can send just the one that was flipped.
 */
export interface AppBehaviorChange extends Partial<KeptBehavior> {
  readonly launchAtLogin?: boolean;
}
export const decodeAppBehaviorChange: Decoder<AppBehaviorChange> = switchesDecoder(
  ['launchAtLogin', 'keepRunningInBackground', 'keepAwake', 'keepAwakeOnBattery'],
  'Invalid app behavior change.',
);
/**
 * Takes its names from the shared list, so a tool that is added there can be switched without an
 * edit here.
 */
export const decodeReadyToolsChange: Decoder<Partial<ReadyToolSettings>> = switchesDecoder(
  READY_TOOL_NAMES,
  'Invalid ready tool settings.',
);

/** The chat that a window of its own shows, for as long as the window is open. */
const chatWindowTarget = record({ serverId: identifier, agentId: identifier });
export interface ChatWindowTarget extends TypeOf<typeof chatWindowTarget> {}
export const chatWindowTargetRule: Rule<ChatWindowTarget> = chatWindowTarget;
export const decodeChatWindowTarget: Decoder<ChatWindowTarget> = decoder(chatWindowTargetRule, 'Invalid chat window.');
export const decodeChatWindowTargets: Decoder<ChatWindowTarget[]> = (value) => {
  // Looked at first only for the wording: a value that is no array gives the plural message, a bad
  // entry in an array the singular one.
  if (!Array.isArray(value)) throw new Error('Invalid chat windows.');
  return decoder(list(chatWindowTargetRule), 'Invalid chat window.')(value);
};

/** An address that a person's browser or mail program may open. */
export const decodeOutsideAddress: Decoder<string> = decoder(
  where(text(INPUT_LIMITS.browserUrl), (address) => safeBrowserUrl(address) !== null),
  'Invalid address.',
);

/** False when the person closed the dialog without choosing a place. */
export const decodeExportOutcome: Decoder<{ saved: boolean }> = decoder(record({ saved: boolean }), 'Invalid export outcome.');

/**
 * The type and the decoder both come from this tuple, so a new command is added in this one place.
 */
const EDIT_COMMANDS = ['cut', 'copy', 'paste', 'selectAll'] as const;
/** What a menu does to the focused field or to the selected text, as the usual keys do. */
export type EditCommand = (typeof EDIT_COMMANDS)[number];
export const decodeEditCommand: Decoder<EditCommand> = decoder(oneOf(EDIT_COMMANDS), 'Invalid edit command.');
