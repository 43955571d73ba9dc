import { wrappingFailure } from './effect-boundary.ts';

/** Any failure of an operation on stored state, refusals included: callers answer from its cause. */
export class StoredStateFailure extends wrappingFailure('StoredStateFailure') {}
