import {
  type ComponentProps,
  createContext,
  createUniqueId,
  type JSX,
  type ParentProps,
  Show,
  splitProps,
  useContext,
} from 'solid-js';
import { cx } from './cx.ts';
import './field.css';

interface FieldState {
  readonly controlId: string;
  readonly labelId: string;
  readonly describedBy: string | undefined;
  readonly invalid: boolean;
  readonly required: boolean;
}

const FieldContext = createContext<FieldState>();

/** The field around a control that is no plain element, such as a select: it names itself by `labelId`. */
export const useField = (): FieldState | undefined => useContext(FieldContext);

export interface FieldProps extends ParentProps {
  label: JSX.Element;
  description?: JSX.Element;
  /** What is wrong. While it is there, the field is invalid. */
  error?: JSX.Element;
  required?: boolean | undefined;
  /** The id of the control, when it has its own. */
  for?: string | undefined;
  class?: string | undefined;
}

/** A control with its label, and with what explains it or says what is wrong: screen readers hear them together. */
export const Field = (props: FieldProps) => {
  const id = createUniqueId();
  const state: FieldState = {
    labelId: `${id}-label`,
    get controlId() {
      return props.for ?? `${id}-control`;
    },
    get describedBy() {
      if (props.error) return `${id}-error`;
      return props.description ? `${id}-description` : undefined;
    },
    get invalid() {
      return Boolean(props.error);
    },
    get required() {
      return props.required === true;
    },
  };
  return (
    <FieldContext.Provider value={state}>
      <div class={cx('tevu-field', props.class)} data-invalid={state.invalid ? '' : undefined}>
        <Label id={state.labelId}>
          {props.label}
          <Show when={props.required}>
            <span class="tevu-field-required" aria-hidden="true">
              *
            </span>
          </Show>
        </Label>
        {props.children}
        <Show when={props.description}>
          <div id={`${id}-description`} class="tevu-field-description">
            {props.description}
          </div>
        </Show>
        <Show when={props.error}>
          <div id={`${id}-error`} class="tevu-field-error" role="alert">
            {props.error}
          </div>
        </Show>
      </div>
    </FieldContext.Provider>
  );
};

export const Label = (props: ComponentProps<'label'>) => {
  const field = useField();
  const [own, rest] = splitProps(props, ['for', 'class']);
  // biome-ignore lint/a11y/noLabelWithoutControl: the field around it or its user names the control
  return <label for={own.for ?? field?.controlId} class={cx('tevu-label', own.class)} {...rest} />;
};

/** For what a control opens: a search field in a select's list is not the control that the field names. */
export const OutsideField = (props: ParentProps) => (
  <FieldContext.Provider value={undefined}>{props.children}</FieldContext.Provider>
);

/** What every control of a field shares. */
export interface FieldControlProps {
  /** 28, 32 or 36 px high. */
  size?: 'sm' | 'md' | 'lg' | undefined;
  invalid?: boolean | undefined;
  id?: string | undefined;
  required?: boolean | undefined;
  'aria-describedby'?: string | undefined;
  'aria-invalid'?: JSX.AriaAttributes['aria-invalid'];
}

/** The names of these properties, to be taken out before the rest goes to the element. */
export const fieldControlKeys = ['size', 'invalid', 'id', 'required', 'aria-describedby', 'aria-invalid'] as const;

/** The attributes that tie a control to the field around it. What the control says itself wins. */
export const useFieldControl = (props: FieldControlProps) => {
  const field = useField();
  return {
    get id() {
      return props.id ?? field?.controlId;
    },
    get 'data-size'() {
      return props.size ?? 'md';
    },
    get required() {
      return props.required ?? (field?.required || undefined);
    },
    get 'aria-describedby'() {
      return cx(props['aria-describedby'], field?.describedBy) || undefined;
    },
    get 'aria-invalid'() {
      return props['aria-invalid'] ?? (props.invalid || field?.invalid ? true : undefined);
    },
  };
};
