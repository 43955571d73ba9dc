import { Show } from 'solid-js';
import { useSpaces } from '../spaces-context.tsx';

/** The server that the window shows, and the space of it when there are several. */
export const PlaceName = (props: { server: string }) => {
  const { spaceName } = useSpaces();
  return (
    <span class="place-name">
      <span>{props.server}</span>
      <Show when={spaceName()}>{(name) => <small>{name()}</small>}</Show>
    </span>
  );
};
