import { sourceText } from '@tevu/i18n/source-text';
import type { Page } from '@tevu/shell/page';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';
import type { ShownSpaces } from '../../backend/spaces/shown-spaces.ts';
import type { RequestSender } from './requests.ts';

/** No joined server answers yet. */
export const unreachable = (): never => {
  throw new Error(sourceText('error.remote.hostOffline'));
};

type Sender = RequestSender<Page>;
type NamesAgent = string | { readonly agentId: string };

/**
 * Branches of requests that act in the space which their window shows. The scope is captured once: whoever changes the space
 * meanwhile does not move the request into another one.
 */
export const spaceBranches = (shown: ShownSpaces<Page>) => ({
  /** For requests without a payload. */
  ofSpace: <Answer>(local: (scope: ResourceScope, sender: Sender) => Answer) => ({
    local: (sender: Sender) => local(shown.scopeOf(sender.window), sender),
    remote: unreachable,
  }),

  inSpace: <Payload, Answer>(local: (payload: Payload, scope: ResourceScope, sender: Sender) => Answer) => ({
    local: (payload: Payload, sender: Sender) => local(payload, shown.scopeOf(sender.window), sender),
    remote: unreachable,
  }),

  /** Refused for an agent of another space. */
  ofAgent: <Payload extends NamesAgent, Answer>(local: (payload: Payload, scope: ResourceScope, sender: Sender) => Answer) => ({
    local: (payload: Payload, sender: Sender) => {
      const scope = shown.scopeOf(sender.window);
      scope.assertResource('agent', typeof payload === 'string' ? payload : payload.agentId);
      return local(payload, scope, sender);
    },
    remote: unreachable,
  }),
});
