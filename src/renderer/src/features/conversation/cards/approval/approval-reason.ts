/** Agent programs often give the command itself as the reason, in their own words around it. Such a reason tells nothing new. */

const collapseSpace = (text: string): string => text.replace(/\s+/g, ' ').trim();
const stripQuotes = (text: string): string => text.replace(/^[`'"‘“«]/, '').replace(/[`'"’”»]$/, '');

/** A short verb around a command, such as "Run the command". */
const WRAPPER =
  /^(?:run|runs|running|execute|executes|executing|call|start|launch)?(?: (?:the|this))?(?: (?:shell|bash|terminal))?(?: command)?$/i;
const isCommandWrapper = (rest: string): boolean => WRAPPER.test(collapseSpace(rest.replace(/[^\p{L}\p{N}]+/gu, ' ')));

/** Shorter beginnings fit too many commands. */
const TELLING_LENGTH = 8;
const LEADING_WORDS = 2;
/** Whether the reason is at most two words and the beginning of the command, cut with an ellipsis. */
export const isTruncatedCommand = (reason: string, command: string): boolean => {
  const ending = /(?:…|\.\.\.)[`'“”«»]?$/;
  if (!ending.test(reason)) return false;
  const words = stripQuotes(reason.replace(ending, '')).split(' ');
  return words.slice(0, LEADING_WORDS + 1).some((_, skipped) => {
    const beginning = stripQuotes(words.slice(skipped).join(' '));
    return beginning.length >= TELLING_LENGTH && command.startsWith(beginning);
  });
};

export const approvalReasonDuplicatesCommand = (reason: string | null, command: string | null): boolean => {
  const [told, run] = [collapseSpace(reason ?? ''), collapseSpace(command ?? '')];
  if (told === '' || run === '') return false;
  if (told === run || stripQuotes(told) === run) return true;
  if (told.includes(run) && isCommandWrapper(told.replace(run, () => ''))) return true;
  return isTruncatedCommand(told, run);
};

/**
 * Characters that draw nothing, turn what stands around them, or pile up over it: a command could hide behind them what it does.
 * A space that is no plain one does not part words for a shell.
 */
const UNSEEN = /[\p{Cc}\p{Cf}\p{Co}\p{Z}\p{Default_Ignorable_Code_Point}\u2800]|(?<=\p{M}{2})\p{M}/gu;
const PLAIN_SPACE = [' ', '\n', '\t'];
const shownSign = (character: string): string => `\\u{${character.codePointAt(0)!.toString(16)}}`;

/** Words and file names without the signs that turn them round: "txt.sh" would stand there as "hs.txt". */
export const unturned = (text: string): string => text.replace(/[\u202a-\u202e\u2066-\u2069]/g, shownSign);

/** A line of a file, with nothing in it that cannot be seen. */
export const visibleLine = (line: string): string =>
  line.replace(/\r$/, '').replace(UNSEEN, (character) => (character === '\t' ? character : shownSign(character)));

/** The command as it will run, with nothing in it that cannot be seen. */
export const visibleCommand = (command: string): string =>
  command.replace(UNSEEN, (character) => (PLAIN_SPACE.includes(character) ? character : shownSign(character)));
