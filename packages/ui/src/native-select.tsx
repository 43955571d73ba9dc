import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { type FieldControlProps, fieldControlKeys, useFieldControl } from './field.tsx';
import './native-select.css';

export interface NativeSelectProps extends Omit<ComponentProps<'select'>, keyof FieldControlProps>, FieldControlProps {}

export const NativeSelect = (props: NativeSelectProps) => {
  const [control, own, rest] = splitProps(props, fieldControlKeys, ['class']);
  const field = useFieldControl(control);
  return <select data-sound-select="" {...rest} {...field} class={cx('tevu-control', 'tevu-native-select', own.class)} />;
};
