const LONGEST_WORD = 2000;
const isSpace = (character: string | undefined): boolean => character === undefined || /\s/.test(character);

/** Whether so many characters stand together without a space that fitting them to each other takes seconds. */
export const hasEndlessWord = (text: string): boolean => {
  // Such a word covers one of these places, so that a long text, which is asked again and again as it grows, is not read whole.
  for (let place = LONGEST_WORD; place < text.length; place += LONGEST_WORD) {
    let start = place;
    while (start > place - LONGEST_WORD && !isSpace(text[start - 1])) start -= 1;
    let end = place;
    while (end - start <= LONGEST_WORD && !isSpace(text[end])) end += 1;
    if (end - start > LONGEST_WORD) return true;
  }
  return false;
};
