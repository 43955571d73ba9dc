/*
 * Builds the general settings tab as a stack of sections that share no state of their own.
 * Appearance, language and interface size come from separate hooks, while the chat and
 * notification choices go through the common general settings. There is no save button: each
 * control starts its change at once and does not wait for the outcome. Controls show the value
 * held by their source, not a copy kept here.
 */
import type { AppAppearance } from '@tevu/contracts/app-appearance';
import { APP_INTERFACE_SIZES } from '@tevu/contracts/preferences';
import { APP_LANGUAGE_OPTIONS, appLanguageOption } from '@tevu/i18n/languages';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Button } from '@tevu/ui/button.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemTitle } from '@tevu/ui/item.tsx';
import { SettingsSection } from '@tevu/ui/settings-section.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { For } from 'solid-js';
import { useAppearanceChoice } from '../../../appearance.ts';
import { useI18n } from '../../../i18n-context.tsx';
import { appPort } from '../../../ports.ts';
import { isMac } from '../../window/platform-context.tsx';
import { useLayout } from '../../workspace/layout-context.tsx';
import { windowPages } from '../../workspace/pages/window-pages.ts';
import { SEND_SHORTCUT_MODES, type SendShortcutMode } from '../general-settings.ts';
import { SettingsCard, SettingsRow, SettingsSelect, SettingsSwitch } from '../screen/settings-rows.tsx';
import { useSettings } from '../settings-context.tsx';
import { AppBehavior } from './app-behavior.tsx';
import { GENERAL_ROWS } from './general-rows.ts';
import { useInterfaceSizeChoice } from './interface-size-choice.ts';
import { LinkChoice } from './link-choice.tsx';

/**
 * The order of the options. The type check refuses an unknown theme but does not notice a missing
 * one, so a new appearance has to be added here by hand; THEME_TEXTS does not compile without it.
 */
const THEMES = ['system', 'light', 'dark'] as const satisfies readonly AppAppearance[];
const THEME_TEXTS: Readonly<Record<AppAppearance, MessageKey>> = {
  system: 'settings.appearance.theme.system',
  light: 'settings.appearance.theme.light',
  dark: 'settings.appearance.theme.dark',
};
/**
 * The saved mode is 'meta-enter' on every system, and only its label differs on a Mac. The label
 * is picked once, when the module loads.
 */
const SEND_SHORTCUT_TEXTS: Readonly<Record<SendShortcutMode, MessageKey>> = {
  enter: 'settings.sendShortcut.enter',
  'meta-enter': isMac ? 'settings.sendShortcut.command' : 'settings.sendShortcut.meta',
  'ctrl-enter': 'settings.sendShortcut.control',
};

/**
 * Draws three choices that are not part of the general settings, so each has its own change
 * function. Sizes are whole percents and are divided by 100 before formatting, because the percent
 * style multiplies again: 100 becomes 1 and is shown as 100%. In the language list only 'system'
 * takes a translated text; the other options show their own label, marked with their own language.
 */
const Appearance = () => {
  const { t, format } = useText();
  const { appearance, changeAppearance } = useAppearanceChoice(appPort());
  const { language, changeLanguage } = useI18n();
  const { percent, changePercent } = useInterfaceSizeChoice();
  return (
    <SettingsSection title={t('settings.appearance.title')}>
      <SettingsCard>
        <SettingsRow row={GENERAL_ROWS.theme}>
          <SettingsSelect
            label={t('settings.appearance.theme.title')}
            options={THEMES}
            value={appearance()}
            textOf={(theme) => t(THEME_TEXTS[theme])}
            onChange={(theme) => void changeAppearance(theme)}
          />
        </SettingsRow>
        <SettingsRow row={GENERAL_ROWS.language}>
          <SettingsSelect
            label={t('settings.language.title')}
            options={APP_LANGUAGE_OPTIONS.map(({ id }) => id)}
            value={appLanguageOption(language()).id}
            textOf={(id) => (id === 'system' ? t('settings.language.system') : appLanguageOption(id).label)}
            langOf={(id) => appLanguageOption(id).lang}
            onChange={(id) => void changeLanguage(id)}
          />
        </SettingsRow>
        <SettingsRow row={GENERAL_ROWS.interfaceSize}>
          <SettingsSelect
            label={t('settings.interfaceSize.title')}
            options={APP_INTERFACE_SIZES}
            value={percent()}
            textOf={(size) => format.number(size / 100, { style: 'percent' })}
            onChange={(size) => void changePercent(size)}
          />
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
};

/** Pages whose icon the person took out of the rail. */
const HiddenIcons = () => {
  const { t } = useText();
  const { railHidden, forgetRailHidden } = useLayout();
  // Goes through the pages and not through the hidden ids, so the rows keep the order of the
  // pages, and an id that belongs to no page is passed over. It is a function, so the list follows
  // railHidden: an id that leaves it takes its row along, and with none left the fallback is
  // shown.
  const hidden = () => windowPages.filter(({ id }) => railHidden().includes(id));
  return (
    <SettingsSection title={t('app.rail.hiddenItems')}>
      <SettingsCard>
        <For
          each={hidden()}
          fallback={
            <Item>
              <ItemContent>
                <ItemDescription>{t('app.rail.hiddenEmpty')}</ItemDescription>
              </ItemContent>
            </Item>
          }
        >
          {({ id, title }) => (
            <Item>
              <ItemContent>
                <ItemTitle>{t(title)}</ItemTitle>
              </ItemContent>
              <ItemActions>
                <Button
                  variant="outline"
                  size="sm"
                  aria-label={t('app.rail.showItem', { name: t(title) })}
                  onClick={() => forgetRailHidden(id)}
                >
                  {t('app.rail.show')}
                </Button>
              </ItemActions>
            </Item>
          )}
        </For>
      </SettingsCard>
    </SettingsSection>
  );
};

/**
 * Draws the choices about chats. The send shortcut and the agent steps pass only their own key to
 * updateGeneralSettings, so the other settings are not saved along with them. LinkChoice stands in
 * the same card but reads and saves its target by itself.
 */
const Chats = () => {
  const { t } = useText();
  const { generalSettings, updateGeneralSettings } = useSettings();
  return (
    <SettingsSection title={t('settings.conversations.title')}>
      <SettingsCard>
        <SettingsRow row={GENERAL_ROWS.sendShortcut}>
          <SettingsSelect
            label={t('settings.sendShortcut.title')}
            options={SEND_SHORTCUT_MODES}
            value={generalSettings().sendShortcut}
            textOf={(mode) => t(SEND_SHORTCUT_TEXTS[mode])}
            onChange={(sendShortcut) => void updateGeneralSettings({ sendShortcut })}
          />
        </SettingsRow>
        <SettingsSwitch
          row={GENERAL_ROWS.agentSteps}
          checked={generalSettings().showAgentSteps}
          onChange={(showAgentSteps) => void updateGeneralSettings({ showAgentSteps })}
        />
        <LinkChoice />
      </SettingsCard>
    </SettingsSection>
  );
};

/** What the desktop tells of the agents. */
const Notifications = () => {
  // The preview switch and the test button are disabled while desktop notifications are off. The
  // saved preview choice is not touched by that, so it is back as it was once they are turned on
  // again.
  const { t, errorMessage } = useText();
  const { generalSettings, updateGeneralSettings } = useSettings();
  // The whole preference is one setting, compared and saved as one value. The handlers therefore
  // spread it before replacing a field: with both switches on, turning the preview off saves
  // desktopNotifications true and messagePreview false. Passing the changed field alone would lose
  // the other.
  const notifications = () => generalSettings().notifications;
  const test = async (): Promise<void> => {
    try {
      // Awaited inside the try, so that a rejection of the port reaches the catch. The button
      // drops the promise of this function, and nobody else would tell of the failure.
      await appPort().notifications.test();
    } catch (error) {
      toast.error(errorMessage(error, t('error.app.notificationNotShown')));
    }
  };
  return (
    <SettingsSection
      title={t('settings.notifications.title')}
      actions={
        <Button variant="ghost" size="sm" disabled={!notifications().desktopNotifications} onClick={() => void test()}>
          {t('settings.notifications.test')}
        </Button>
      }
    >
      <SettingsCard>
        <SettingsSwitch
          row={GENERAL_ROWS.notifications}
          checked={notifications().desktopNotifications}
          onChange={(desktopNotifications) =>
            void updateGeneralSettings({ notifications: { ...notifications(), desktopNotifications } })
          }
        />
        <SettingsSwitch
          row={GENERAL_ROWS.messagePreview}
          checked={notifications().messagePreview}
          disabled={!notifications().desktopNotifications}
          onChange={(messagePreview) => void updateGeneralSettings({ notifications: { ...notifications(), messagePreview } })}
        />
      </SettingsCard>
    </SettingsSection>
  );
};

/** How the application looks, speaks and behaves. Each choice counts at once. */
export const SettingsGeneralTab = () => (
  <>
    <Appearance />
    <Chats />
    <Notifications />
    <HiddenIcons />
    <AppBehavior />
    {/* TODO(usage-stats): the consent to anonymous statistics, with what would be sent. */}
  </>
);
