import { createContext, type JSX, useContext } from 'solid-js';

interface SimpleContextInput<Props, Value> {
  /** Of the domain, such as "Agents". */
  readonly name: string;
  /** Makes the state and the operations, once for each mount of the provider. */
  readonly init: (props: Props) => Value;
}

export interface SimpleContext<Props, Value> {
  /** Draws its children at once: a domain that is still loading says so in its value. */
  readonly provider: (props: Props & { readonly children?: JSX.Element }) => JSX.Element;
  readonly use: () => Value;
  /** Null where there is no provider. */
  readonly optional: () => Value | null;
}

/** One domain of the page's state. */
export const createSimpleContext = <Value, Props extends object = object>({
  name,
  init,
}: SimpleContextInput<Props, Value>): SimpleContext<Props, Value> => {
  const Context = createContext<{ readonly value: Value }>();
  return {
    provider: (props) => {
      const held = { value: init(props) };
      return <Context.Provider value={held}>{props.children}</Context.Provider>;
    },
    use: () => {
      const held = useContext(Context);
      if (!held) throw new Error(`${name} is unavailable outside its provider.`);
      return held.value;
    },
    optional: () => useContext(Context)?.value ?? null,
  };
};
