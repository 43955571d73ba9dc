/** One byte per character, or null for anything but the one standard spelling of some bytes. */
export const strictBase64 = (value: string): string | null => {
  if (!/^[A-Za-z0-9+/]*={0,2}$/.test(value)) return null;
  try {
    const bytes = atob(value);
    return btoa(bytes) === value ? bytes : null;
  } catch {
    return null;
  }
};

/** The same for the form that stands in addresses, without padding. */
export const strictBase64Url = (value: string): string | null =>
  /^[A-Za-z0-9_-]*$/.test(value)
    ? strictBase64(
        value
          .replaceAll('-', '+')
          .replaceAll('_', '/')
          .padEnd(Math.ceil(value.length / 4) * 4, '='),
      )
    : null;
