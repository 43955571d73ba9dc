import { cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { sourceText } from '@tevu/i18n/source-text';

/** How a language names the first copy of something, and every further one by its number. */
export type CopyNaming = (name: string, number: number | string) => string;

// Characters that no name holds.
const [NAME, NUMBER] = ['\uE000', '\uE001'];

/** Null for a name that is not that of a copy. */
const originalName = (name: string, naming: CopyNaming): string | null => {
  for (const template of [naming(NAME, NUMBER), naming(NAME, 1)]) {
    const pattern = RegExp.escape(template).replace(NAME, '(.+?)').replace(NUMBER, '\\d+');
    const original = new RegExp(`^${pattern}$`, 'iu').exec(name.trim())?.[1]?.trim();
    if (original) return original;
  }
  return null;
};

/** A free name for a copy. A copy of a copy is named after the original. The first naming is that of the new name. */
export const copyName = (name: string, taken: readonly string[], namings: readonly [CopyNaming, ...CopyNaming[]]): string => {
  const [naming] = namings;
  const original = namings.map((one) => originalName(name, one)).find((found) => found !== null) ?? name.trim();
  const key = (text: string) => text.toLocaleLowerCase();
  const used = new Set(taken.map(key));
  for (let number = 1; number <= INPUT_LIMITS.agents + 1; number += 1) {
    const room = Math.max(1, INPUT_LIMITS.agentName - naming('', number).length);
    const candidate = naming(cutText(original, room).trimEnd(), number);
    if (!used.has(key(candidate))) return candidate;
  }
  throw new Error(sourceText('error.agent.copyNameFailed'));
};
