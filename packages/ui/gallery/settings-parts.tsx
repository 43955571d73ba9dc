import { Button } from '@tevu/ui/button.tsx';
import { SaveBarDock } from '@tevu/ui/features/settings/save-bar-dock.tsx';
import {
  SettingsField,
  SettingsLinkGroup,
  SettingsLinkRow,
  SettingsPanel,
  SettingsPanelContent,
  SettingsPanelHeader,
} from '@tevu/ui/features/settings/settings-panel.tsx';
import { FolderIcon, PuzzleIcon, ShieldIcon } from '@tevu/ui/icon.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { createSignal } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

export default () => {
  const [width, setWidth] = createSignal(360);
  const [name, setName] = createSignal('Otto');
  return (
    <Specimen title="Settings beside a chat" wide>
      <div style={{ display: 'flex', height: '420px', background: 'var(--tevu-bg-canvas)' }}>
        <SettingsPanel
          id="settings-of-otto"
          label="Settings of Otto"
          width={width()}
          maxWidth={600}
          onResize={setWidth}
          onResizeEnd={setWidth}
        >
          <SettingsPanelHeader title="Settings" onBack={() => {}} onClose={() => {}} paneRoot />
          <SettingsPanelContent>
            <SettingsField label="Name">
              <Input value={name()} onInput={(event) => setName(event.target.value)} />
            </SettingsField>
            <SettingsLinkGroup title="Knows and uses">
              <SettingsLinkRow icon={<PuzzleIcon />} label="Skills" value="6" onClick={() => {}} />
              <SettingsLinkRow icon={<FolderIcon />} label="Files" value="1.4 GB" onClick={() => {}} />
            </SettingsLinkGroup>
            <SettingsLinkGroup title="Rules">
              <SettingsLinkRow icon={<ShieldIcon />} label="Permissions" value="Ask first" onClick={() => {}} />
            </SettingsLinkGroup>
          </SettingsPanelContent>
          <SaveBarDock value={name() === 'Otto' ? null : name()}>
            {(changed) => (
              <div class="settings-modal-save-actions">
                <Button onClick={() => setName('Otto')}>Save {changed()}</Button>
              </div>
            )}
          </SaveBarDock>
        </SettingsPanel>
      </div>
    </Specimen>
  );
};
