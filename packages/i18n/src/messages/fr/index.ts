/*
 * Merges the French modules into one object; a translated module counts once it is listed here.
 */
import { merge } from '../../define-messages.ts';
import common from './common.ts';
import errorReference from './error/reference.ts';
import errorStorage from './error/storage.ts';
import format from './format.ts';

export const fr = merge([common, format, errorReference, errorStorage]);
