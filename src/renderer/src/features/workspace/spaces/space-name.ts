/*
 * Folds whitespace and caps the length; the last trim removes a space left at the cut.
 */
import { PROJECT_SPACE_LIMITS } from '@tevu/contracts/project-spaces';

export const spaceNameLength = PROJECT_SPACE_LIMITS.name;
/** As it is saved. */
export const normalizeSpaceName = (name: string): string => name.trim().replace(/\s+/g, ' ').slice(0, spaceNameLength).trim();
