import { type Accessor, createContext, useContext } from 'solid-js';

/**
 * Where floating panels are drawn: in the dialog around them, so that it neither hides nor blocks them, else in the body.
 */
const OverlayHost = createContext<Accessor<HTMLElement | undefined>>(() => undefined);

export const OverlayHostProvider = OverlayHost.Provider;

export const useOverlayHost = (): Accessor<HTMLElement> => {
  const host = useContext(OverlayHost);
  return () => host() ?? document.body;
};
