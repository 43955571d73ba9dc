/*
 * Puts questions, forms and plan cards before the person and passes on the wish for a new chat.
 * The three tools that show something hand client and request to the attention registry and return
 * null instead of a result; start_new_chat answers at once. Blocks go through checked before they
 * are shown, and the plan card and the new chat first need the settings to allow them.
 */
import { randomUUID } from 'node:crypto';
import {
  type AgentDefaults,
  type AgentSummary,
  agentNewChatAllowed,
  agentQuickAcknowledgementEnabled,
} from '@tevu/contracts/agents';
import { normalizeUiBlockSpec, type UiBlockSpec } from '@tevu/contracts/ui-blocks';
import type { AttentionRegistry } from '../attention/attention-registry.ts';
import type { ToolHandlers } from './tool-call.ts';
import { ToolRefused, toolResult } from './tool-result.ts';

export interface PersonToolPorts {
  readonly attention: Pick<AttentionRegistry, 'surfaceDynamicPrompt' | 'surfaceUiBlock'>;
  readonly agent: (agentId: string) => AgentSummary | null;
  readonly agentDefaults: () => AgentDefaults;
  readonly requestNewChat: (agentId: string) => void;
}

/** Whoever does not look at the chat loses little time, and whoever does can read the plan. */
const ACKNOWLEDGE_START_MS = 20_000;
const START = 'start';

const BLOCK_RULES =
  'The block breaks a rule: ids and option labels must be unique, an id must not be botId or a similar name, a value must be one of its options, a single choice selects at most one option, and a secret field is a text field with no value. Correct the block and retry.';
const NO_PLAN_CARD = 'The user has not turned on the plan card for you. Start the work without it.';

/**
 * Returns the normalized block, not the one passed in. The refusal carries the problem as text, so
 * the model can correct the block and call again.
 */
const checked = (spec: UiBlockSpec, problem: string): UiBlockSpec => {
  const normalized = normalizeUiBlockSpec(spec);
  if (normalized === null) throw new ToolRefused(problem);
  return normalized;
};

/** Tools that the person answers. */
export const personTools = ({ attention, agent, agentDefaults, requestNewChat }: PersonToolPorts): ToolHandlers => ({
  ask_user: ({ client, request }) => {
    attention.surfaceDynamicPrompt(client, request);
    return null;
  },

  ask_ui: ({ client, request, input: { block, blockId = randomUUID() } }) => {
    // The cast tests nothing at run time; checked does that, and it throws before anything is
    // shown.
    attention.surfaceUiBlock(client, request, { blockId, spec: checked(block as UiBlockSpec, BLOCK_RULES) });
    return null;
  },

  acknowledge_request: ({ client, request, agentId, input }) => {
    const caller = agent(agentId);
    // Agent and defaults are read at each call, so a changed setting holds from the next one. An
    // unknown agent is refused like one without the card.
    if (caller === null || !agentQuickAcknowledgementEnabled(caller, agentDefaults())) throw new ToolRefused(NO_PLAN_CARD);
    const { message, steps, startLabel, alternativeLabel, cancelLabel } = input;
    const plan: UiBlockSpec = {
      type: 'confirm',
      title: message,
      fields: steps.map(({ label, step }) => ({ label, value: step })),
      actions: [
        { id: START, label: startLabel, style: 'primary' },
        ...(alternativeLabel === undefined ? [] : [{ id: 'alternative', label: alternativeLabel }]),
        { id: 'cancel', label: cancelLabel, style: 'ghost' },
      ],
    };
    const spec = checked(plan, 'Each button needs a different label. Correct the labels and retry.');
    // The actionId must be that of an action in the plan, hence the shared constant START.
    const timed = { actionId: START, afterMs: ACKNOWLEDGE_START_MS };
    attention.surfaceUiBlock(client, request, { blockId: randomUUID(), spec }, timed);
    return null;
  },

  start_new_chat: ({ agentId }) => {
    const caller = agent(agentId);
    if (caller === null || !agentNewChatAllowed(caller, agentDefaults())) {
      throw new ToolRefused('The user does not allow you to start new chats.');
    }
    requestNewChat(agentId);
    return toolResult({ status: 'requested', next: 'The new chat begins when nothing else waits for you. End your turn.' });
  },
});
