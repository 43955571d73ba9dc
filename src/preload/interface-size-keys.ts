import { type InterfaceSizeStep, interfaceSizeShortcut } from '@tevu/contracts/interface-size-steps';

/** The keys that zoom a browser's page change the saved size instead, which every window follows. */
export const listenForInterfaceSizeKeys = (page: Window, step: (step: InterfaceSizeStep) => void): void => {
  const isMac = page.navigator.platform.startsWith('Mac');
  page.addEventListener('keydown', (event) => {
    const { type, key, altKey: alt, metaKey: meta, ctrlKey: control } = event;
    const chosen = event.defaultPrevented ? null : interfaceSizeShortcut({ type, key, alt, meta, control }, isMac);
    if (!chosen) return;
    event.preventDefault();
    step(chosen);
  });
};
