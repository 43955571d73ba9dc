import { Item, ItemActions, ItemContent, ItemDescription, ItemGroup, ItemTitle } from '@tevu/ui/item.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger } from '@tevu/ui/select.tsx';
import { SwitchField, type SwitchProps } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, type ParentProps, Show } from 'solid-js';
import type { SettingsSearchRow } from '../tabs/settings-tabs.ts';
import { useSettingsScreen } from './settings-screen-context.ts';

/** The rows of a `SettingsSection`. */
export const SettingsCard = (props: ParentProps) => <ItemGroup class="settings-modal-card">{props.children}</ItemGroup>;

interface SettingsRowProps extends ParentProps {
  /** Also tells the search where to find the row. */
  readonly row: SettingsSearchRow;
}

/** A setting with its control at the end. */
export const SettingsRow = (props: SettingsRowProps) => {
  const { t } = useText();
  return (
    <Item data-settings-row={props.row.anchor}>
      <ItemContent>
        <ItemTitle>{t(props.row.titleKey)}</ItemTitle>
        <Show when={props.row.descriptionKey}>{(key) => <ItemDescription>{t(key())}</ItemDescription>}</Show>
      </ItemContent>
      <ItemActions>{props.children}</ItemActions>
    </Item>
  );
};

interface SettingsSwitchProps extends Pick<SwitchProps, 'checked' | 'onChange' | 'disabled'> {
  readonly row: SettingsSearchRow;
}

/** A setting that is on or off. */
export const SettingsSwitch = (props: SettingsSwitchProps) => {
  const { t } = useText();
  return (
    <div data-settings-row={props.row.anchor}>
      <SwitchField
        label={t(props.row.titleKey)}
        description={props.row.descriptionKey && t(props.row.descriptionKey)}
        checked={props.checked}
        disabled={props.disabled}
        onChange={(isOn) => props.onChange?.(isOn)}
      />
    </div>
  );
};

interface SettingsSelectProps<Option> {
  readonly label: string;
  readonly options: readonly Option[];
  readonly value: Option;
  readonly textOf: (option: Option) => string;
  /** The language of a text that is not in that of the interface. */
  readonly langOf?: (option: Option) => string | undefined;
  readonly onChange: (option: Option) => void;
  readonly disabled?: boolean | undefined;
}

/** The control of a setting that is one of a few. */
export const SettingsSelect = <Option extends string | number>(props: SettingsSelectProps<Option>) => {
  const { selectMount } = useSettingsScreen();
  const options = createMemo(() => props.options.map((id) => ({ id, text: props.textOf(id) })));
  let isOpen = false;
  return (
    <Select<{ readonly id: Option; readonly text: string }>
      class="settings-modal-select"
      placement="bottom-end"
      sameWidth={false}
      options={options()}
      optionValue="id"
      optionTextValue="text"
      itemComponent={(row) => (
        <SelectItem item={row.item} lang={props.langOf?.(row.item.rawValue.id)}>
          {row.item.textValue}
        </SelectItem>
      )}
      value={options().find(({ id }) => id === props.value) ?? null}
      disabled={props.disabled}
      onOpenChange={(open) => {
        isOpen = open;
      }}
      // A list whose options are made anew, as after a change of the language, reports its value again.
      onChange={(option) => option && isOpen && props.onChange(option.id)}
    >
      <SelectTrigger size="sm" aria-label={props.label} />
      <SelectContent mount={selectMount()} />
    </Select>
  );
};
