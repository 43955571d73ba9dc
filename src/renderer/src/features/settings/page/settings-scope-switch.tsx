/*
 * Draws two sliding tabs, one for the person's settings and one that carries the name of the
 * server. It keeps no choice of its own: `kind` comes from the parent, and a press only reports
 * the wanted kind through `onChange`.
 */
import type { ServerSummary } from '@tevu/contracts/servers';
import { SlidingTabs } from '@tevu/ui/sliding-tabs.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { ServerMark } from '../../servers/server-mark.tsx';
import { serverDisplayName } from '../../servers/server-name.ts';
import type { SettingsKind } from '../../workspace/window-page-context.tsx';

interface SettingsScopeSwitchProps {
  readonly kind: SettingsKind;
  readonly server: ServerSummary;
  readonly onChange: (kind: SettingsKind) => void;
}

/** The person's own settings, or those of a server. */
export const SettingsScopeSwitch = (props: SettingsScopeSwitchProps) => {
  const text = useText();
  const name = (): string => serverDisplayName(props.server, text);
  // The tabs report a plain string, so it is narrowed to the two known kinds first. The kind that
  // already shows is dropped, or a repeated report would open the same settings again.
  const follow = (value: string): void => {
    if ((value === 'personal' || value === 'server') && value !== props.kind) props.onChange(value);
  };
  return (
    <SlidingTabs.Root value={props.kind} onChange={follow}>
      <SlidingTabs.List class="settings-page-scope" aria-label={text.t('app.settingsPage.scope')}>
        <SlidingTabs.Trigger value="personal">{text.t('app.settingsPage.scope.personal')}</SlidingTabs.Trigger>
        <SlidingTabs.Trigger value="server" title={name()}>
          <ServerMark />
          <span>{name()}</span>
        </SlidingTabs.Trigger>
      </SlidingTabs.List>
    </SlidingTabs.Root>
  );
};
