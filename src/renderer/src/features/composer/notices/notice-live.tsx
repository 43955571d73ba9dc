import { type Accessor, createContext, createSignal, onCleanup, type ParentProps, useContext } from 'solid-js';

const LiveText = createContext<(text: Accessor<string>) => void>(() => {});

/**
 * Screen readers hear all notices of a composer, and all cards of a chat, in one place: what is new is said once, and no button is
 * read with it.
 */
export const ComposerNoticeLive = (props: ParentProps) => {
  const [held, setHeld] = createSignal<readonly Accessor<string>[]>([]);
  const hold = (text: Accessor<string>): void => {
    setHeld((others) => [...others, text]);
    onCleanup(() => setHeld((all) => all.filter((other) => other !== text)));
  };
  const spoken = (): string =>
    held()
      .map((text) => text().trim())
      .filter(Boolean)
      .join(' ');
  return (
    <LiveText.Provider value={hold}>
      {props.children}
      <div class="tevu-visually-hidden" role="status">
        {spoken()}
      </div>
    </LiveText.Provider>
  );
};

/** Says the text for as long as the calling component is there. */
export const useNoticeLive = (text: Accessor<string>): void => useContext(LiveText)(text);
