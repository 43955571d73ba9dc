/** Keys that change what another key means: pressing one alone is no use of the keyboard yet. */
const modifierKeys = ['Alt', 'AltGraph', 'Control', 'Meta', 'Shift'];

const inputsWithoutText = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];

const takesText = (element: HTMLElement): boolean =>
  element.isContentEditable ||
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !inputsWithoutText.includes(element.type));

/** `focusVisible` is newer than the type library. */
type FocusChoice = FocusOptions & { focusVisible?: boolean };

const installations = new WeakMap<typeof HTMLElement, () => void>();

/**
 * After a press, focus that code moves shows no ring: a menu that a click opened looks as if the pointer still led. Any
 * plain key brings the ring back. Answers the function that takes the guard away; a second call answers the same.
 */
export const installPointerFocusGuard = (page: Document = document): (() => void) => {
  const view = page.defaultView;
  if (!view) return () => {};
  const known = installations.get(view.HTMLElement);
  if (known) return known;

  const elementPrototype = view.HTMLElement.prototype;
  const platformFocus = elementPrototype.focus;
  let pointerLeads = false;

  const press = (): void => {
    pointerLeads = true;
  };
  const type = (event: KeyboardEvent): void => {
    if (!event.metaKey && !event.ctrlKey && !event.altKey && !modifierKeys.includes(event.key)) pointerLeads = false;
  };
  const focus = function (this: HTMLElement, options?: FocusChoice): void {
    const isQuiet = pointerLeads && options?.focusVisible === undefined && !takesText(this);
    platformFocus.call(this, isQuiet ? ({ ...options, focusVisible: false } satisfies FocusChoice) : options);
  };

  page.addEventListener('pointerdown', press, true);
  page.addEventListener('keydown', type, true);
  elementPrototype.focus = focus;

  const remove = (): void => {
    if (elementPrototype.focus === focus) elementPrototype.focus = platformFocus;
    page.removeEventListener('pointerdown', press, true);
    page.removeEventListener('keydown', type, true);
    installations.delete(view.HTMLElement);
  };
  installations.set(view.HTMLElement, remove);
  return remove;
};
