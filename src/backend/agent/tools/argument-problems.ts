import type * as z from 'zod';

type Issue = z.core.$ZodIssue;

const sentenceOf = (issue: Issue): string => {
  // Names and values come from the model and are never repeated to it.
  if (issue.code === 'unrecognized_keys') return 'Remove unsupported fields.';
  const field = issue.path.length === 0 ? 'arguments' : issue.path.join('.');
  if (issue.code === 'too_big' && issue.origin === 'string' && typeof issue.input === 'string') {
    return `${field} must have at most ${issue.maximum} characters; received ${issue.input.length}. Shorten it and retry.`;
  }
  return `${field}: ${issue.message}`;
};

/** Tells a model how to correct its call. The issues must carry the input that was checked. */
export const argumentProblems = ({ issues }: z.ZodError): string =>
  `${issues.map(sentenceOf).join(' ')} Correct the arguments and retry.`;
