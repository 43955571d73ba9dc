import { ownValue } from '@tevu/contracts/runtime-values';
import {
  isSecretFormField,
  UI_BLOCK_LIMITS,
  UI_BLOCK_SUBMIT_ACTION_ID,
  type UiBlockSpec,
  type UiFormField,
} from '@tevu/contracts/ui-blocks';
import { Button } from '@tevu/ui/button.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { NativeSelect } from '@tevu/ui/native-select.tsx';
import { RadioGroup, RadioGroupItem } from '@tevu/ui/radio-group.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Textarea } from '@tevu/ui/textarea.tsx';
import { createSignal, For, Show } from 'solid-js';
import { isFrozen, isLocked, sendUiBlockResponse, type UiBlockProps } from './block-props.ts';
import { UiBlockCard } from './ui-block-card.tsx';

type FormSpec = Extract<UiBlockSpec, { type: 'form' }>;

interface ControlProps {
  readonly field: UiFormField;
  readonly value: string;
  readonly disabled: boolean;
  readonly onChange: (value: string) => void;
}

const Control = (props: ControlProps) => {
  const { field } = props;
  const shared = {
    get disabled() {
      return props.disabled;
    },
    get value() {
      return props.value;
    },
    onValueChange: (value: string) => props.onChange(value),
  };
  switch (field.kind) {
    case 'text':
      return (
        <Input
          {...shared}
          type={isSecretFormField(field) ? 'password' : 'text'}
          autocomplete="off"
          maxLength={UI_BLOCK_LIMITS.fieldValue}
          placeholder={field.placeholder}
        />
      );
    case 'textarea':
      return <Textarea {...shared} maxLength={UI_BLOCK_LIMITS.fieldValue} placeholder={field.placeholder} />;
    case 'date':
      return <Input {...shared} type="date" />;
    case 'segmented':
      return (
        <RadioGroup orientation="horizontal" value={props.value} disabled={props.disabled} onChange={props.onChange}>
          <For each={field.options}>{(option) => <RadioGroupItem value={option} label={option} />}</For>
        </RadioGroup>
      );
    case 'select':
      return (
        <NativeSelect
          disabled={props.disabled}
          value={props.value}
          onChange={(event) => props.onChange(event.currentTarget.value)}
        >
          <option value="" />
          <For each={field.options}>{(option) => <option value={option}>{option}</option>}</For>
        </NativeSelect>
      );
  }
};

export const UiFormBlock = (props: UiBlockProps<FormSpec>) => {
  const { t, sourceText } = useText();
  const [drafts, setDrafts] = createSignal<ReadonlyMap<string, string>>(
    new Map(props.spec.fields.map(({ id, value = '' }) => [id, value])),
  );
  const [missing, setMissing] = createSignal<ReadonlySet<string>>(new Set());
  const [isInvalid, setInvalid] = createSignal(false);
  const draftOf = (id: string): string => drafts().get(id) ?? '';
  /** Secrets are kept nowhere. */
  const storedValue = (id: string): string => {
    const stored = ownValue(props.state.response?.values ?? {}, id);
    return typeof stored === 'string' ? stored : '';
  };
  const change = (id: string, value: string): void => {
    setDrafts((all) => new Map(all).set(id, value));
    setInvalid(false);
    if (value.trim() !== '') setMissing((all) => new Set([...all].filter((one) => one !== id)));
  };
  const submit = (event: SubmitEvent): void => {
    event.preventDefault();
    if (isLocked(props)) return;
    const blank = props.spec.fields.filter(({ id, required }) => required && draftOf(id).trim() === '');
    setMissing(new Set(blank.map(({ id }) => id)));
    if (blank.length > 0) return;
    const values = props.spec.fields.flatMap(({ id, kind }) => {
      const value = draftOf(id);
      return value.trim() === '' ? [] : [[id, kind === 'date' ? value.trim() : value]];
    });
    const response = { actionId: UI_BLOCK_SUBMIT_ACTION_ID, values: Object.fromEntries(values) };
    setInvalid(!sendUiBlockResponse(props.spec, response, props.onRespond));
  };
  const submitLabel = (): string => {
    if (props.spec.submit !== undefined) return sourceText(props.spec.submit);
    return t(props.spec.fields.some(isSecretFormField) ? 'uiBlock.form.confirm' : 'uiBlock.form.submit');
  };
  return (
    <UiBlockCard
      block={props.disabled ? { ...props, onSkip: undefined } : props}
      title={props.spec.title}
      error={isInvalid() ? t('uiBlock.form.invalid') : undefined}
    >
      <Show
        when={!isFrozen(props)}
        fallback={
          <Show when={props.state.status === 'answered'}>
            <dl class="ui-block-rows">
              <For each={props.spec.fields.filter(({ id }) => storedValue(id) !== '')}>
                {(field) => (
                  <div>
                    <dt>{sourceText(field.label ?? field.id)}</dt>
                    <dd>{storedValue(field.id)}</dd>
                  </div>
                )}
              </For>
            </dl>
          </Show>
        }
      >
        <form class="ui-block-form" noValidate onSubmit={submit}>
          <For each={props.spec.fields}>
            {(field) => (
              <Field
                label={sourceText(field.label ?? field.id)}
                required={field.required}
                error={missing().has(field.id) ? t('uiBlock.form.required') : undefined}
              >
                <Control
                  field={field}
                  value={draftOf(field.id)}
                  disabled={isLocked(props)}
                  onChange={(value) => change(field.id, value)}
                />
              </Field>
            )}
          </For>
          <div class="chat-card-actions">
            <Button type="submit" disabled={isLocked(props)}>
              {submitLabel()}
            </Button>
          </div>
        </form>
      </Show>
    </UiBlockCard>
  );
};
