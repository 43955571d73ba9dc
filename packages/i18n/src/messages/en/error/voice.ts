/*
 * Covers in English what can go wrong with dictation and with reading aloud, from fetching the
 * speech model to a run that takes too long.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * The cloud keys are for refusals by an online service, and the speech keys for reading aloud.
 * Failure and timeout have separate keys for both directions, so transcriptionTimedOut must not be
 * used for a reading that timed out; that is speech.timedOut.
 */
export default defineMessages('error.voice', {
  'error.voice.busy': 'Another recording is being written down.',
  'error.voice.cloud.keyRejected': 'The API key was not accepted.',
  'error.voice.cloud.quotaExceeded': 'Your plan for dictation is used up.',
  'error.voice.cloud.rateLimited': 'There were too many recordings. Wait a moment.',
  'error.voice.cloud.termsRequired': 'Accept the terms of the service first.',
  'error.voice.downloadFailed': 'The speech model could not be downloaded.',
  'error.voice.downloadStopped': 'The download was stopped.',
  'error.voice.modelUnavailable': 'The speech model is not available.',
  'error.voice.prepareRequired': 'Dictation has to be set up again.',
  'error.voice.recordingNotKept': 'The recording could not be kept.',
  'error.voice.speech.failed': 'The text could not be read aloud.',
  'error.voice.speech.runtimeUnavailable': 'Reading aloud has to be set up again.',
  'error.voice.speech.timedOut': 'Reading aloud took too long.',
  'error.voice.transcriptionFailed': 'The recording could not be written down.',
  'error.voice.transcriptionTimedOut': 'Writing the recording down took too long.',
});
