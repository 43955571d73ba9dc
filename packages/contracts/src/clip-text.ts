/** The first characters of a text, within a bound of UTF-16 units and never with half a character at the end. */
export const cutText = (text: string, maximum: number): string => {
  const splitsPair = text.length > maximum && /[\uD800-\uDBFF]/.test(text.charAt(maximum - 1));
  return text.slice(0, splitsPair ? maximum - 1 : maximum);
};

/** The same with an ellipsis where something was cut. */
export const clipText = (text: string, maximum: number): string =>
  text.length <= maximum ? text : `${cutText(text, maximum - 1)}…`;
