import { Match, Switch } from 'solid-js';
import { CircleCheckIcon, CircleDotIcon, TriangleExclamationPointIcon } from './icon.tsx';
import { Spinner } from './spinner.tsx';

/** How far a step of a list has come: "active", "done" or "failed"; anything else is still to come. */
export const StepIcon = (props: { status: string }) => (
  <Switch fallback={<CircleDotIcon />}>
    <Match when={props.status === 'active'}>
      <Spinner />
    </Match>
    <Match when={props.status === 'done'}>
      <CircleCheckIcon />
    </Match>
    <Match when={props.status === 'failed'}>
      <TriangleExclamationPointIcon />
    </Match>
  </Switch>
);
