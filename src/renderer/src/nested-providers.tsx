import type { Component, JSX, ParentComponent, ParentProps } from 'solid-js';

const nest = ([Outer, ...inner]: readonly ParentComponent[], content: () => JSX.Element): JSX.Element =>
  Outer ? <Outer>{nest(inner, content)}</Outer> : content();

/** One provider inside the other, in the order of the list: each may read those before it. */
export const nestedProviders =
  (providers: readonly ParentComponent[]): Component<ParentProps> =>
  (props) =>
    nest(providers, () => props.children);
