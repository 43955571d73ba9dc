import { expect, test } from 'vitest';
import { changeLines, firstChange } from './change-lines.ts';

const HUNKS = `@@ -40,5 +40,6 @@
 hosting:
 skerry:
   plan: Studio
-  per_year: 588
+  per_year: 468
   region: Frankfurt
@@ -90,2 +91,1 @@
 last:
-  gone: true`;

test('a change is read line by line, and first shown with what stands around it', () => {
  const lines = changeLines(HUNKS);
  expect(lines.map(({ kind, number }) => [kind, number])).toEqual([
    ['same', 40],
    ['same', 41],
    ['same', 42],
    ['removed', 43],
    ['added', 43],
    ['same', 44],
    ['gap', undefined],
    ['same', 91],
    ['removed', 91],
  ]);
  const marked = lines.flatMap(({ text, marked: [start, end] = [0, 0] }) => text.slice(start, end) || []);
  expect(marked).toEqual(['588', '468']);
  expect(firstChange(lines)).toEqual(lines.slice(1, 6));
});
