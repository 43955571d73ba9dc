/*
 * Holds the English texts for a sign-in that returns to a local page, together with errors about
 * saved sign-ins.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * Refused, relayed and signed in are end states, so their texts let the reader close the page.
 * redirectNoSignIn and relayEnded ask for a new start instead.
 */
export default defineMessages('error.mcp', {
  'error.mcp.redirectByName': 'Open this page at 127.0.0.1.',
  'error.mcp.redirectGetOnly': 'This page can only be opened, not written to.',
  'error.mcp.redirectNoSignIn': 'tevu expects no sign-in here. Start it again in tevu.',
  'error.mcp.redirectNotSignIn': 'This is not a sign-in page.',
  'error.mcp.redirectRefused': 'The sign-in was declined. You can close this page.',
  'error.mcp.redirectRelayed': 'The sign-in was passed on. You can close this page.',
  'error.mcp.redirectSignedIn': 'You are signed in. You can close this page.',
  'error.mcp.relayEnded': 'This sign-in has ended. Start it again.',
  'error.mcp.signInAppUnsupported': 'This server cannot keep a sign-in app yet.',
  'error.mcp.signInFileUnreadable': 'The saved sign-ins cannot be read.',
});
