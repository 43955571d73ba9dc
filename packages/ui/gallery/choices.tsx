/*
 * Shows the controls for choosing a value: selects, switches, tabs, radio buttons, sliders and
 * lists. Some are controlled by the signals of the page, and others get a default and look after
 * themselves, so both ways of use appear. The sample efforts and the time zones are shared by
 * several specimens, and a change to either list is seen in more than one place.
 */
import { Combobox } from '@tevu/ui/combobox.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { CalendarIcon, MessageSquareIcon } from '@tevu/ui/icon.tsx';
import { Listbox } from '@tevu/ui/listbox.tsx';
import { RadioGroup, RadioGroupItem } from '@tevu/ui/radio-group.tsx';
import { SearchSelect } from '@tevu/ui/search-select.tsx';
import { Select, SelectContent, SelectTrigger } from '@tevu/ui/select.tsx';
import { SeekSlider, SliderField } from '@tevu/ui/slider.tsx';
import { SlidingTabs } from '@tevu/ui/sliding-tabs.tsx';
import { Switch, SwitchField } from '@tevu/ui/switch.tsx';
import { createSignal, For } from 'solid-js';
import { long, Row, Specimen, Stack } from './frame/specimen.tsx';

/**
 * The last entry has an overlong name to test how selects and the listbox cope with it. The small
 * tabs take only the first three, because their list is fixed at 204 pixels. The ids matter too:
 * `medium` is the default of both the tabs and the listbox.
 */
const efforts = [
  { id: 'low', name: 'Low' },
  { id: 'medium', name: 'Medium' },
  { id: 'high', name: 'High' },
  { id: 'long', name: long.german },
];
/**
 * Comes from the JavaScript engine, so its length and names can differ between browsers. It gives
 * the searchable select a long list, while the combobox takes only the first five.
 */
const zones = Intl.supportedValuesOf('timeZone');

export default () => {
  // Holds the whole option object, not its id, because the select is given objects and reads `id`
  // and `name` from them. Index 1 is `Medium`; the fallback turns a missing entry into null, the
  // empty choice.
  const [effort, setEffort] = createSignal(efforts[1] ?? null);
  // Keeps the name as the engine spells it. Only the label swaps underscores for spaces, so
  // `America/New_York` reads `America/New York` while the value stays valid. The error under the
  // field is fixed text and does not depend on the zone chosen.
  const [zone, setZone] = createSignal<string | null>('Europe/Berlin');
  // Has to equal the `value` of one of the radio items, or none is selected at the start. The type
  // is a plain string, so the compiler does not catch a misspelling.
  const [access, setAccess] = createSignal('ask');
  // Seconds on a track that ends at 120, so it starts at about a third. Both `onChange` and
  // `onChangeEnd` write here: the first keeps the handle moving during a drag, the second takes
  // the value at its end.
  const [time, setTime] = createSignal(42);
  // Shown as `60 %` at first; the sign is added by `formatValue` and the signal holds just the
  // number.
  const [volume, setVolume] = createSignal(60);
  // Controls given a `value` with an empty `onChange`, such as the disabled slider and the
  // combobox, have nothing here that stores a new choice. Those with `defaultValue` or
  // `defaultChecked` need no signal.
  return (
    <>
      <Specimen title="Selects">
        <Stack>
          <Field label="Effort">
            <Select options={efforts} optionValue="id" optionTextValue="name" value={effort()} onChange={setEffort} />
          </Field>
          <Select options={efforts} optionValue="id" optionTextValue="name" placeholder="Choose one">
            <SelectTrigger size="sm" aria-label="Small" />
            <SelectContent footer="Higher effort takes longer." />
          </Select>
          <Select options={['One']} defaultValue="One" disabled>
            <SelectTrigger aria-label="Off" />
            <SelectContent />
          </Select>
          <Field label="Time zone" error="This zone is not known here.">
            <SearchSelect options={zones} value={zone()} onChange={setZone} label={(name) => name.replaceAll('_', ' ')} />
          </Field>
        </Stack>
      </Specimen>
      <Specimen title="Switches">
        <Row>
          <Switch aria-label="On" defaultChecked />
          <Switch aria-label="Off" />
          <Switch aria-label="On and disabled" defaultChecked disabled />
          <Switch aria-label="Off and disabled" disabled />
          <Switch aria-label="Large and on" size="lg" defaultChecked />
          <Switch aria-label="Large" size="lg" />
        </Row>
        <div>
          <SwitchField label="Notifications" defaultChecked />
          <SwitchField label="Fast" description="Answers sooner and uses up the plan faster." />
          <SwitchField label={long.russian} description={long.german} media={<MessageSquareIcon />} />
        </div>
      </Specimen>
      <Specimen title="Tabs">
        <SlidingTabs.Root defaultValue="agents">
          <SlidingTabs.List aria-label="Lists">
            <SlidingTabs.Trigger value="agents">
              <MessageSquareIcon />
              Agents
            </SlidingTabs.Trigger>
            <SlidingTabs.Trigger value="routines">
              <CalendarIcon />
              Routines
            </SlidingTabs.Trigger>
          </SlidingTabs.List>
          <SlidingTabs.ContentSlot>
            <SlidingTabs.Content value="agents">
              <p style={{ padding: '12px 0' }}>Ten agents, three of them at work.</p>
            </SlidingTabs.Content>
            <SlidingTabs.Content value="routines">
              <p style={{ padding: '12px 0' }}>Two routines.</p>
            </SlidingTabs.Content>
          </SlidingTabs.ContentSlot>
        </SlidingTabs.Root>
        <SlidingTabs.Root defaultValue="medium" style={{ width: '204px' }}>
          <SlidingTabs.List size="sm" aria-label="Effort">
            <For each={efforts.slice(0, 3)}>{({ id, name }) => <SlidingTabs.Trigger value={id}>{name}</SlidingTabs.Trigger>}</For>
          </SlidingTabs.List>
        </SlidingTabs.Root>
      </Specimen>
      <Specimen title="One of a few">
        <RadioGroup aria-label="Permissions" value={access()} onChange={setAccess}>
          <RadioGroupItem value="ask" label="Ask first" description="Every command waits for your answer." />
          <RadioGroupItem value="workspace" label="Own folder" description="Commands run freely inside the agent's folder." />
          <RadioGroupItem value="full" label="Everything" disabled />
        </RadioGroup>
      </Specimen>
      <Specimen title="Sliders">
        <Stack>
          <SliderField
            label="Volume"
            description="Of the sounds that agents make."
            value={volume()}
            onChange={setVolume}
            formatValue={(value) => `${value} %`}
          />
          <SliderField label="Off" value={30} onChange={() => {}} disabled />
          <SeekSlider
            value={time()}
            maxValue={120}
            label="Position"
            formatValue={(value) => `${value} s`}
            onChange={setTime}
            onChangeEnd={setTime}
          >
            <span style={{ display: 'block', height: '24px', background: 'var(--tevu-bg-control)', 'border-radius': '8px' }} />
          </SeekSlider>
        </Stack>
      </Specimen>
      <Specimen title="Lists on the page">
        <Listbox options={efforts} optionValue="id" optionTextValue="name" defaultValue={['medium']} aria-label="Effort" />
        <Combobox
          options={zones.slice(0, 5)}
          value={zones[1]}
          optionTextValue={(name) => name}
          onChange={() => {}}
          label="Time zones"
        />
      </Specimen>
    </>
  );
};
