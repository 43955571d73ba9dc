/** How one text became another, as one hunk of a patch: programs that send both texts change one place of a file at a time. */

const CONTEXT = 3;

const linesOf = (text: string): string[] => (text === '' ? [] : text.replace(/\n$/, '').split('\n'));

export const lineDiff = (before: string, after: string): string => {
  const [old, fresh] = [linesOf(before), linesOf(after)];
  let start = 0;
  while (start < old.length && start < fresh.length && old[start] === fresh[start]) start += 1;
  let end = 0;
  while (end < old.length - start && end < fresh.length - start && old.at(-1 - end) === fresh.at(-1 - end)) end += 1;
  if (start === old.length && start === fresh.length) return '';
  const from = Math.max(0, start - CONTEXT);
  const kept = Math.max(0, end - CONTEXT);
  const oldEnd = old.length - kept;
  const freshEnd = fresh.length - kept;
  const range = (first: number, last: number) => `${last > first ? first + 1 : first},${last - first}`;
  return [
    `@@ -${range(from, oldEnd)} +${range(from, freshEnd)} @@`,
    ...old.slice(from, start).map((line) => ` ${line}`),
    ...old.slice(start, old.length - end).map((line) => `-${line}`),
    ...fresh.slice(start, fresh.length - end).map((line) => `+${line}`),
    ...old.slice(old.length - end, oldEnd).map((line) => ` ${line}`),
  ].join('\n');
};
