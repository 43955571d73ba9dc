/*
 * Supplies the English texts for adding a server, either on another computer by means of a code or
 * on this one.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * The install texts follow the life of a code: making, waiting, consumed, starting, connected, or
 * else failed or expired. An interrupted connection has its own text because the code stays valid.
 * {time} differs between two keys: expiry takes a moment, as in "Valid until 14:30", and remaining
 * a duration, as in "5:00 left".
 */
export default defineMessages('server-flow', {
  'server-flow.install.agentPrompt': 'Install tevu on this computer with the command above, then tell me whether it runs.',
  'server-flow.install.codeCopyFailed': 'The code could not be copied.',
  'server-flow.install.commandCopyFailed': 'The command could not be copied.',
  'server-flow.install.connected': '{name} is connected.',
  'server-flow.install.consumed': 'The code was used. The server is getting ready…',
  'server-flow.install.expired': 'The code has expired.',
  'server-flow.install.expiry': 'Valid until {time}',
  'server-flow.install.failed': 'No code could be made.',
  'server-flow.install.making': 'Making a code…',
  'server-flow.install.newCode': 'New code',
  'server-flow.install.remaining': '{time} left',
  'server-flow.install.starting': '{name} is starting…',
  'server-flow.install.title': 'Install a server',
  'server-flow.install.uncertain': 'The connection is interrupted. The code stays valid.',
  'server-flow.install.waiting': 'Waiting for the other computer…',
  'server-flow.local.createFailed': 'The server was not made',
  'server-flow.local.createTitle': 'New server on this computer',
  'server-flow.local.limitReached': 'This computer can run {limit} more servers at most.',
  'server-flow.menu.options': 'Add a server',
});
