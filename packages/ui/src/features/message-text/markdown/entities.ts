const known = new Map<string, string>();

/** One character reference, which the browser knows better than any list. A text area holds text and nothing else. */
const decodeEntity = (reference: string): string => {
  let character = known.get(reference);
  if (character === undefined) {
    const field = document.createElement('textarea');
    field.innerHTML = reference;
    character = field.value;
    known.set(reference, character);
  }
  return character;
};

/** "&amp;" and its like, as Markdown takes them over from HTML. */
export const decodeEntities = (text: string): string =>
  text.includes('&') ? text.replace(/&(?:#\d{1,7}|#[Xx][\dA-Fa-f]{1,6}|[A-Za-z][A-Za-z\d]{1,31});/g, decodeEntity) : text;
