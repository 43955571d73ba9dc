/*
 * Words the state of media jobs in English, from the approval question and the key check to
 * failures at the provider.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * providerSubmitUnconfirmed asks the reader to look first, because the job may have been taken and
 * a second try could start it twice. That differs from providerRateLimited, which invites another
 * try. For sessionLimit, 3 used and a limit of 10 read "3 of 10 jobs of this session are used."
 */
export default defineMessages('status.media', {
  'status.media.badFile': 'The file could not be saved in the workspace.',
  'status.media.providerApprovalReason': 'Use {utility} of {provider}.',
  'status.media.providerCheckOk': 'The {provider} key works.',
  'status.media.providerFailed': '{provider} could not finish the job.',
  'status.media.providerInsufficient': 'The balance at {provider} is too low.',
  'status.media.providerInvalidKey': '{provider} did not accept the key.',
  'status.media.providerNoKey': 'Add a {provider} key first.',
  'status.media.providerNotFound': '{provider} does not know this job.',
  'status.media.providerRateLimited': '{provider} got too many requests. Try again in a moment.',
  'status.media.providerStillRunning': 'The job {jobId} is still running.',
  'status.media.providerSubmitUnconfirmed': 'It is not certain that {provider} took the job. Check there before you try again.',
  'status.media.providerUnknownUtility': '{provider} does not offer {name}.',
  'status.media.providerUnreachable': '{provider} could not be reached.',
  'status.media.sessionLimit': '{used} of {limit} jobs of this session are used.',
});
