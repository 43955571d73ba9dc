/**
 * While a text grows, "**" may stand in it whose partner has not arrived. It would flash up as asterisks before the words turn
 * bold, so the marks of an emphasis that has only begun are left out.
 */

const isSpace = (character: string | undefined): boolean => character === undefined || /\s/u.test(character);
const isPunctuation = (character: string | undefined): boolean => character !== undefined && /[\p{P}\p{S}]/u.test(character);

/** Whether a run of "*" or "_" between two characters can begin an emphasis, as CommonMark has it. */
export const canOpenEmphasisDelimiter = (mark: string, before: string | undefined, after: string | undefined): boolean => {
  if (after === undefined) return isSpace(before) || isPunctuation(before);
  const isLeftFlanking = !isSpace(after) && (!isPunctuation(after) || isSpace(before) || isPunctuation(before));
  if (!isLeftFlanking || mark === '*') return isLeftFlanking;
  const isRightFlanking = !isSpace(before) && (!isPunctuation(before) || isSpace(after) || isPunctuation(after));
  return !isRightFlanking || isPunctuation(before);
};

const runs = /([*_])\1*/g;

/** The text without the marks that can begin an emphasis. `before` is the character in front of it. */
export const withoutOpenEmphasis = (text: string, before: string | undefined): string =>
  text.replace(runs, (run, mark: string, start: number) =>
    canOpenEmphasisDelimiter(mark, start === 0 ? before : text[start - 1], text[start + run.length]) ? '' : run,
  );
