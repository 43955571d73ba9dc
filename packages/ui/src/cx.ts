/** Joins class names: texts, lists and records whose truthy keys count. */
export { clsx as cx } from 'clsx';
