/** The text within a bound of UTF-16 units. A longer one ends with an ellipsis, and never in half a character. */
export const clipText = (text: string, maximum: number): string => {
  if (text.length <= maximum) return text;
  const end = maximum - 1;
  const splitsPair = /[\uD800-\uDBFF]/.test(text.charAt(end - 1));
  return `${text.slice(0, splitsPair ? end - 1 : end)}…`;
};
