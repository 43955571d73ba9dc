import { onCleanup, type ParentProps } from 'solid-js';
import { createScrollFades } from '../../scroll-fades.ts';

/** A block that scrolls inside a message or a dialog, and fades where it goes on. Its class gives it a height. */
export const FadedScroll = (props: ParentProps<{ readonly class: string }>) => {
  const fades = createScrollFades();
  onCleanup(fades.stop);
  return (
    <div class={props.class} classList={fades.classes()} onScroll={fades.measure} ref={fades.bind}>
      <div ref={fades.watch}>{props.children}</div>
    </div>
  );
};
