const LONGEST_WORD = 2000;

/** Whether so many characters stand together without a space that fitting them to each other takes seconds. */
export const hasEndlessWord = (text: string): boolean =>
  text.length > LONGEST_WORD && text.split(/\s+/).some((word) => word.length > LONGEST_WORD);
