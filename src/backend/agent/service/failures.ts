import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';

/** Of every operation on agents. The refusal, or what a collaborator failed with, is the cause. */
export class AgentOperationFailed extends wrappingFailure('AgentOperationFailed') {}
export const { io, rewrap, sync } = causeHelpers(AgentOperationFailed);

/** The settings do not fit what is there: a model that no program lists, an account that is gone. */
export class AgentSettingsRefused extends Error {
  override readonly name = 'AgentSettingsRefused';
}

/** The agent works; what was asked for would break it off. */
export class AgentBusyError extends Error {
  override readonly name = 'AgentBusyError';
}
