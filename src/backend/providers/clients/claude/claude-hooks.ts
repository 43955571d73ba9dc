/** Run before every tool of Claude, also before those that the person's own settings would let pass. */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { HookCallback, HookCallbackMatcher } from '@anthropic-ai/claude-agent-sdk';
import {
  claudeReadDenied,
  claudeWriteOutsideRoots,
  holds,
  MEDIA_TOOLS,
  mediaToolPath,
  PRIVATE_READ_TOOLS,
  type ReadRules,
  realPlace,
  WRITE_TOOLS,
} from './claude-places.ts';

/** These would attach to a window of the person's own browser. */
export const CLAUDE_COMPUTER_USE_BROWSER = /^mcp__computer_use__(?:browser_\w+|get_browser_state|page)$/;
export const COMPUTER_USE_BROWSER_DENIED =
  'Use the tools of tevu_browser for web pages: the browser of the user is closed to you.';

type Decision = { readonly decision: 'deny' | 'ask'; readonly reason: string } | null;

const before = (tools: readonly string[] | string, decide: (tool: string, input: unknown) => Decision): HookCallbackMatcher => {
  const hook: HookCallback = async (event) => {
    if (event.hook_event_name !== 'PreToolUse') return {};
    const decided = decide(event.tool_name, event.tool_input);
    if (decided === null) return {};
    return {
      hookSpecificOutput: {
        hookEventName: 'PreToolUse',
        permissionDecision: decided.decision,
        permissionDecisionReason: decided.reason,
      },
    };
  };
  return { matcher: typeof tools === 'string' ? tools : tools.join('|'), hooks: [hook] };
};

export const claudeComputerUseBrowserHook = (): HookCallbackMatcher =>
  before('mcp__computer_use__.*', (tool) =>
    CLAUDE_COMPUTER_USE_BROWSER.test(tool) ? { decision: 'deny', reason: COMPUTER_USE_BROWSER_DENIED } : null,
  );

/** Otherwise macOS would ask the person for the music library. */
export const claudeMediaLibraryHook = (cwd: string, roots: readonly string[], home = homedir()): HookCallbackMatcher =>
  before(MEDIA_TOOLS, (tool, input) => {
    const path = mediaToolPath(tool, input, cwd);
    const library = [join(home, 'Music'), join(home, 'Movies')];
    if (path === null || !library.some((folder) => holds(folder, path)) || roots.some((root) => holds(root, path))) return null;
    return {
      decision: 'deny',
      reason:
        'Tevu blocks ~/Music and ~/Movies unless the workspace is inside them, so macOS does not ask for the Apple Music library.',
    };
  });

export const claudeReadHook = (cwd: string, allowed: readonly string[], rules: ReadRules, reason: string): HookCallbackMatcher =>
  before(PRIVATE_READ_TOOLS, (tool, input) =>
    claudeReadDenied(tool, input, cwd, allowed, rules) ? { decision: 'deny', reason } : null,
  );

/** A write that cannot be judged is asked for as well. */
export const claudeWorkspaceHook = (cwd: string, roots: readonly string[]): HookCallbackMatcher =>
  before(WRITE_TOOLS, (tool, input) => {
    const target = (() => {
      try {
        return claudeWriteOutsideRoots(tool, input, cwd, roots);
      } catch {
        return realPlace(cwd);
      }
    })();
    return target === null
      ? null
      : {
          decision: 'ask',
          reason: `Workspace only: ${target} is outside the agent's workspace, the shared folder and the temporary folders.`,
        };
  });

/** Claude runs some commands without a question, and those that the person allowed in a terminal. Here each is asked for. */
export const claudeShellHook = (): HookCallbackMatcher =>
  before(['Bash', 'Monitor'], () => ({ decision: 'ask', reason: 'Commands of this agent are allowed by the user.' }));
