import { errorMessage } from '@tevu/contracts/user-errors';
import { Cause, Effect, Exit } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { withoutSecrets } from '../../core/logging/without-secrets.ts';
import type { ActionAudit } from './action-audit.ts';
import type { ToolAnswer, ToolCall, ToolHandlers } from './tool-call.ts';
import { ToolRefused } from './tool-result.ts';

const logger = createTevuLogger('agent-tools');

/** These change what belongs to the person. */
const WRITES: readonly string[] = ['change_setting', 'create_agent', 'update_profile', 'update_agents'];

type Handler = (call: ToolCall) => ToolAnswer | Effect.Effect<ToolAnswer, unknown>;

/** Whatever an agent changes is written down first. What cannot be written down is not done. */
export const auditedTools = (tools: ToolHandlers, audit: () => Promise<Pick<ActionAudit, 'begin' | 'finish'>>): ToolHandlers => {
  const audited = (tool: string, handler: Handler) =>
    Effect.fn('tools.audited')(function* (call: ToolCall) {
      const { agentId, threadId, turnId, input } = call;
      const entry = { at: new Date().toISOString(), tool, agentId, threadId, turnId, arguments: withoutSecrets(input) };
      const begun = yield* Effect.exit(
        Effect.tryPromise(async () => {
          const log = await audit();
          return { log, id: await log.begin(entry) };
        }),
      );
      if (Exit.isFailure(begun)) {
        logger.error('An action of an agent could not be written down.', { agentId, tool }, Cause.squash(begun.cause));
        throw new ToolRefused('The action could not be written down, so it was not done.');
      }
      const { log, id } = begun.value;
      const done = yield* Effect.exit(
        Effect.suspend(() => {
          const answer = handler(call);
          return Effect.isEffect(answer) ? answer : Effect.succeed(answer);
        }),
      );
      const outcome = Exit.isSuccess(done)
        ? { outcome: 'done' }
        : { outcome: 'failed', error: withoutSecrets(errorMessage(Cause.squash(done.cause), 'unknown')) };
      yield* Effect.ignore(Effect.tryPromise(() => log.finish(id, outcome)));
      return yield* done;
    });
  return Object.fromEntries(
    Object.entries(tools).map(([name, handler]) => [name, WRITES.includes(name) ? audited(name, handler as Handler) : handler]),
  );
};
