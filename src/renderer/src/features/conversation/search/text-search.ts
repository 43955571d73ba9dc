/** Finds words in what a chat shows, whose letters may change their number when they are made small. */

export interface Lowercase {
  readonly text: string;
  /** For each unit of the text the place of its character in the source, when that is not the same place. */
  readonly starts?: readonly number[];
  readonly ends?: readonly number[];
}

export const lowercase = (source: string): Lowercase => {
  const whole = source.toLocaleLowerCase();
  if (whole.length === source.length) return { text: whole };
  const starts: number[] = [];
  const ends: number[] = [];
  let letters = '';
  let place = 0;
  for (const character of source) {
    const small = character.toLocaleLowerCase();
    for (let unit = 0; unit < small.length; unit += 1) {
      starts.push(place);
      ends.push(place + character.length);
    }
    letters += small;
    place += character.length;
  }
  // The whole text knows rules that a single letter does not, such as that of a Greek final sigma.
  return { text: whole.length === starts.length ? whole : letters, starts, ends };
};

/** What is looked for; null when there is nothing to look for. */
export const searchPattern = (query: string): string | null => {
  const pattern = query.trim().replace(/\s+/g, ' ').toLocaleLowerCase();
  return pattern === '' ? null : pattern;
};

export const occurrences = (text: string, pattern: string): number[] => {
  const places: number[] = [];
  if (pattern === '') return places;
  for (let place = text.indexOf(pattern); place !== -1; place = text.indexOf(pattern, place + pattern.length)) places.push(place);
  return places;
};
