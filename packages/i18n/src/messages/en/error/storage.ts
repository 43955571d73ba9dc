/*
 * Words the storage errors in English; {path} names the damaged file that tevu could not read.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('error.storage', {
  'error.storage.unsupported': 'Storage is not supported by this server.',
  'error.storage.agentMissing': 'The agent does not exist.',
  'error.storage.unreadableFile': 'tevu cannot read {path}. The file is damaged.',
});
