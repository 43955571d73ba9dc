/*
 * Lets a person set the master switch, the volume, a sound for each agent event, and the theme of
 * the button sounds. Event choices go out through the setters of the sound preferences and come
 * back through a subscription that refreshes one signal, which the controls read. The button theme
 * has no such subscription, so its signal is set by hand. The volume is stored while the slider
 * moves but previewed only when the change ends, with the sound of the notification event.
 */
import { SettingsSection } from '@tevu/ui/settings-section.tsx';
import { SliderField } from '@tevu/ui/slider.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, onCleanup } from 'solid-js';
import {
  isActionSoundEnabled,
  readActionSoundTheme,
  SOUND_THEMES,
  type SoundTheme,
  setActionSoundChoice,
} from '../../../sounds/action-sounds.ts';
import { previewSound } from '../../../sounds/event-sounds.ts';
import {
  onSoundPreferencesChange,
  SOUND_EVENTS,
  type SoundEvent,
  setSoundEvent,
  setSoundMaster,
  setSoundVolume,
  soundPreferences,
} from '../../../sounds/sound-preferences.ts';
import { SOUND_IDS, type SoundId } from '../../../sounds/sound-recipes.ts';
import { SettingsCard, SettingsRow, SettingsSelect, SettingsSwitch } from '../screen/settings-rows.tsx';
import { SOUND_ROWS } from './sound-rows.ts';

/** What is heard of agents, and of the application's own buttons. A choice plays as it is made. */
export const SettingsSoundsTab = () => {
  const { t, format } = useText();
  const [sounds, setSounds] = createSignal(soundPreferences());
  // The subscription returns its unsubscriber, so the tab stops listening when it is removed.
  onCleanup(onSoundPreferencesChange(() => setSounds(soundPreferences())));
  // Two stored facts, whether action sounds are on and which theme they use, become one value for
  // the select. It is read once, when the tab is created.
  const [theme, setTheme] = createSignal<SoundTheme | 'off'>(isActionSoundEnabled() ? readActionSoundTheme() : 'off');

  const choiceOf = (event: SoundEvent): SoundId | 'off' => {
    // An event can be disabled and still carry a sound. The select then shows 'off', whatever
    // sound is stored.
    const { enabled, sound } = sounds().events[event];
    return enabled ? sound : 'off';
  };
  const choose = (event: SoundEvent, choice: SoundId | 'off'): void => {
    // Switching off sends no sound field, only enabled: false. Picking a sound also enables the
    // event, so one select covers both values.
    setSoundEvent(event, choice === 'off' ? { enabled: false } : { enabled: true, sound: choice });
    // The preference is set before the preview plays, and 'off' has no sound to preview.
    if (choice !== 'off') previewSound(choice);
  };
  return (
    <>
      <SettingsCard>
        <SettingsSwitch row={SOUND_ROWS.events} checked={sounds().enabled} onChange={setSoundMaster} />
        <SliderField
          label={t('settings.sounds.volume')}
          value={sounds().volume}
          maxValue={1}
          step={0.05}
          disabled={!sounds().enabled}
          formatValue={(volume) => format.percent(volume)}
          onChange={setSoundVolume}
          onChangeEnd={() => previewSound(sounds().events.notification.sound)}
        />
        <For each={SOUND_EVENTS}>
          {(event) => (
            <SettingsRow row={{ titleKey: `settings.sounds.event.${event}` }}>
              <SettingsSelect
                label={t(`settings.sounds.event.${event}`)}
                options={['off', ...SOUND_IDS] as const}
                value={choiceOf(event)}
                textOf={(choice) => t(choice === 'off' ? 'settings.sounds.off' : `settings.sounds.sound.${choice}`)}
                disabled={!sounds().enabled}
                onChange={(choice) => choose(event, choice)}
              />
            </SettingsRow>
          )}
        </For>
      </SettingsCard>
      <SettingsSection title={t('settings.sounds.actions.heading')}>
        <SettingsCard>
          <SettingsRow row={SOUND_ROWS.actions}>
            <SettingsSelect
              label={t('settings.sounds.actions.title')}
              options={['off', ...SOUND_THEMES] as const}
              value={theme()}
              textOf={(choice) => t(choice === 'off' ? 'settings.sounds.off' : `settings.sounds.theme.${choice}`)}
              onChange={(choice) => {
                // Keeps the select in step with the choice, as nothing else updates this signal
                // after the first reading.
                setTheme(choice);
                setActionSoundChoice(choice);
              }}
            />
          </SettingsRow>
        </SettingsCard>
      </SettingsSection>
    </>
  );
};
