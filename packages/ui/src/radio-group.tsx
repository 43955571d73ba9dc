import { RadioGroup as KobalteRadioGroup } from '@kobalte/core/radio-group';
import { type ComponentProps, type JSX, Show, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { useField } from './field.tsx';
import './radio-group.css';

export interface RadioGroupProps extends Omit<ComponentProps<'div'>, 'onChange' | 'ref'> {
  value?: string | undefined;
  defaultValue?: string | undefined;
  onChange?: ((value: string) => void) | undefined;
  disabled?: boolean | undefined;
  name?: string | undefined;
  orientation?: 'horizontal' | 'vertical' | undefined;
}

/** One choice out of a few that a person should see side by side. Holds `RadioGroupItem`s. */
export const RadioGroup = (props: RadioGroupProps) => {
  const [own, rest] = splitProps(props, ['class']);
  const field = useField();
  return (
    <KobalteRadioGroup
      aria-labelledby={rest['aria-label'] ? undefined : field?.labelId}
      aria-describedby={field?.describedBy}
      data-slot="radio-group"
      {...rest}
      class={cx('tevu-radio-group', own.class)}
    />
  );
};

export interface RadioGroupItemProps extends Omit<ComponentProps<'div'>, 'ref'> {
  value: string;
  label: JSX.Element;
  description?: JSX.Element;
  disabled?: boolean | undefined;
}

export const RadioGroupItem = (props: RadioGroupItemProps) => {
  const [own, rest] = splitProps(props, ['label', 'description', 'class', 'children']);
  return (
    <KobalteRadioGroup.Item {...rest} class={cx('tevu-radio', own.class)} data-slot="radio-group-item">
      <KobalteRadioGroup.ItemInput class="tevu-radio-input" data-sound-select="" />
      <KobalteRadioGroup.ItemControl class="tevu-radio-control" />
      <KobalteRadioGroup.ItemLabel class="tevu-radio-copy">
        <span class="tevu-radio-label">{own.label}</span>
        <Show when={own.description}>
          <span class="tevu-radio-description">{own.description}</span>
        </Show>
      </KobalteRadioGroup.ItemLabel>
      {own.children}
    </KobalteRadioGroup.Item>
  );
};
