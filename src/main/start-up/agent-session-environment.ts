/**
 * An agent of Claude Code may have started the application. The agent programs that the application starts must not take
 * themselves for a part of that session. What the person set up for every session stays, and so does the host's sign-in.
 */
const HOST_SIGN_IN = new Set(['CLAUDE_CODE_HOST_AUTH_ENV_VAR', 'CLAUDE_CODE_HOST_CREDS_FILE']);
const OF_SESSION = new Set([
  'CLAUDECODE',
  'CLAUDE_CODE_CHILD_SESSION',
  'CLAUDE_CODE_ENTRYPOINT',
  'CLAUDE_CODE_EXECPATH',
  'CLAUDE_CODE_SSE_PORT',
  'CLAUDE_EFFORT',
]);
const SESSION_PREFIXES = ['CLAUDE_CODE_HOST_', 'CLAUDE_CODE_SESSION_'];

export const removeClaudeCodeSessionEnvironment = (environment: NodeJS.ProcessEnv): void => {
  for (const [name, value] of Object.entries(environment)) {
    const isOfSession =
      OF_SESSION.has(name) ||
      SESSION_PREFIXES.some((prefix) => name.startsWith(prefix)) ||
      (name === 'AI_AGENT' && value?.startsWith('claude-code'));
    if (isOfSession && !HOST_SIGN_IN.has(name)) delete environment[name];
  }
};
