import { wrappingFailure } from './effect-boundary.ts';

/** A failed operation of the figures that this host keeps about itself. */
export class AnalyticsOperationFailure extends wrappingFailure('AnalyticsOperationFailure') {}
