/** Settings of the person that follow them through the whole window. Some are kept by the pages, some by the main process. */
import {
  type AgentDefaults,
  type BusyMessageMode,
  DEFAULT_AGENT_DEFAULTS,
  DEFAULT_BUSY_MESSAGE_MODE,
} from '@tevu/contracts/agents';
import { boolean, oneOf, type Rule } from '@tevu/contracts/decoder-kit';
import {
  DEFAULT_NOTIFICATION_PREFERENCE,
  type NotificationPreference,
  type QuestionAutoPickPreference,
} from '@tevu/contracts/preferences';
import { DEFAULT_QUESTION_AUTO_PICK } from '@tevu/contracts/prompts';
import { type Accessor, createMemo, createSignal, onCleanup, onMount } from 'solid-js';
import { optimisticChoice } from '../../optimistic-choice.ts';
import { appPort } from '../../ports.ts';
import { samePlainValue } from './plain-values.ts';

/** Which press of Enter sends a message. */
export const SEND_SHORTCUT_MODES = ['enter', 'meta-enter', 'ctrl-enter'] as const;
export type SendShortcutMode = (typeof SEND_SHORTCUT_MODES)[number];

/**
 * The keepers and the settings below are typed over these keys, so a field added here does not
 * compile until it has both.
 */
export interface GeneralSettings {
  readonly sendShortcut: SendShortcutMode;
  readonly showAgentSteps: boolean;
  readonly agentDefaults: AgentDefaults;
  readonly busyMessageMode: BusyMessageMode;
  readonly questionAutoPick: QuestionAutoPickPreference;
  readonly notifications: NotificationPreference;
}

/**
 * Where one setting is kept. The initial value stands until a read has succeeded.
 */
interface Keeper<Value> {
  readonly initial: Value;
  readonly read: () => Promise<Value>;
  /** Answers what is saved now. */
  readonly save: (value: Value) => Promise<Value>;
}

/**
 * Keeps a value as JSON in localStorage. A missing key is read as null and put to the rule like
 * any saved value; what the rule refuses is replaced by the initial value. Text that is not JSON
 * makes the read reject, and reloadPreferences counts that as a failed load.
 */
const inPages = <Value>(key: string, rule: Rule<Value>, initial: Value): Keeper<Value> => ({
  initial,
  read: async () => {
    const saved: unknown = JSON.parse(localStorage.getItem(key) ?? 'null');
    return rule.is(saved) ? saved : initial;
  },
  // Being async turns an error of setItem, such as a full storage, into a rejected promise instead
  // of a throw at the caller.
  save: async (value) => {
    localStorage.setItem(key, JSON.stringify(value));
    return value;
  },
});

/**
 * The port is asked for inside each function, so loading this module does not need it yet.
 */
const keepers: { readonly [Key in keyof GeneralSettings]: Keeper<GeneralSettings[Key]> } = {
  sendShortcut: inPages('tevu:send-shortcut', oneOf(SEND_SHORTCUT_MODES), 'enter'),
  showAgentSteps: inPages('tevu:show-agent-steps', boolean, false),
  agentDefaults: {
    initial: DEFAULT_AGENT_DEFAULTS,
    read: () => appPort().getAgentDefaults(),
    save: (value) => appPort().setAgentDefaults(value),
  },
  busyMessageMode: {
    initial: DEFAULT_BUSY_MESSAGE_MODE,
    // The port wraps the mode in an object while the setting holds the bare mode, so reading and
    // saving both unwrap it.
    read: async () => (await appPort().getBusyMessageMode()).mode,
    save: async (mode) => (await appPort().setBusyMessageMode({ mode })).mode,
  },
  questionAutoPick: {
    initial: DEFAULT_QUESTION_AUTO_PICK,
    read: () => appPort().getQuestionAutoPick(),
    save: (value) => appPort().setQuestionAutoPick(value),
  },
  notifications: {
    initial: DEFAULT_NOTIFICATION_PREFERENCE,
    read: () => appPort().notifications.getPreference(),
    save: (value) => appPort().notifications.setPreference(value),
  },
};

interface Setting<Value> {
  readonly value: Accessor<Value>;
  readonly load: () => Promise<void>;
  readonly change: (value: Value) => Promise<void>;
}
/**
 * Loading goes through confirm and not through change, since a value just read needs no saving. If
 * the read fails, confirm is not reached and the value on hand stays.
 */
const createSetting = <Value>({ initial, read, save }: Keeper<Value>): Setting<Value> => {
  const { value, confirm, change } = optimisticChoice(initial, save);
  return { value, change, load: async () => confirm(await read()) };
};

/**
 * Creates one setting per key, joins their values into one object for reading, and splits a change
 * by key again for saving. It uses onMount and a memo, so it has to be called while a component is
 * being set up.
 */
export const createGeneralSettings = () => {
  const settings: { readonly [Key in keyof GeneralSettings]: Setting<GeneralSettings[Key]> } = {
    sendShortcut: createSetting(keepers.sendShortcut),
    showAgentSteps: createSetting(keepers.showAgentSteps),
    agentDefaults: createSetting(keepers.agentDefaults),
    busyMessageMode: createSetting(keepers.busyMessageMode),
    questionAutoPick: createSetting(keepers.questionAutoPick),
    notifications: createSetting(keepers.notifications),
  };
  const names = Object.keys(settings) as (keyof GeneralSettings)[];
  const [preferencesLoadFailed, setPreferencesLoadFailed] = createSignal(false);

  /** Menus report their value again whenever they are rebuilt: the same settings stay the same object. */
  const generalSettings = createMemo(
    () => Object.fromEntries(names.map((name) => [name, settings[name].value()])) as unknown as GeneralSettings,
    undefined,
    { equals: samePlainValue },
  );

  // One failed read does not hold up the others: if one of the six rejects, the other five are
  // still confirmed and the flag turns true. A later reload in which all succeed clears it.
  const reloadPreferences = async (): Promise<void> => {
    const loads = await Promise.allSettled(names.map((name) => settings[name].load()));
    setPreferencesLoadFailed(loads.some(({ status }) => status === 'rejected'));
  };
  /** What is refused turns back on the screen. */
  const updateGeneralSettings = async (change: Partial<GeneralSettings>): Promise<void> => {
    // Undefined means the key is not part of the change. An equal value is skipped too: with
    // 'enter' in force, { sendShortcut: 'enter' } saves nothing, while { sendShortcut:
    // 'ctrl-enter' } starts exactly one save.
    const save = <Key extends keyof GeneralSettings>(name: Key): Promise<void> | undefined => {
      const value = change[name] as GeneralSettings[Key] | undefined;
      return value === undefined || samePlainValue(value, generalSettings()[name]) ? undefined : settings[name].change(value);
    };
    await Promise.all(names.map(save));
  };

  onMount(() => {
    void reloadPreferences();
    // Another window changed what the pages keep.
    const follow = (): void => void reloadPreferences();
    // The browser sends this event only to the other windows of the same origin, not to the one
    // that wrote. The key is not looked at, so a write to any key reloads all settings.
    addEventListener('storage', follow);
    onCleanup(() => removeEventListener('storage', follow));
  });
  return { generalSettings, updateGeneralSettings, preferencesLoadFailed, reloadPreferences };
};
