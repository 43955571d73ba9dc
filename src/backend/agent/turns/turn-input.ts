/** What a turn reads: the messages that start it, as texts and pictures for the agent's program. */
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { AgentNames, InputItem, PromptTexts } from './collaborators.ts';

/** Between the record of an earlier session and what the turn is about. */
const CURRENT_MESSAGE = '\n\n--- current message ---\n\n';

/** Picture formats that programs read. Any other file is named by its path. */
const PICTURES: readonly string[] = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'];

interface Ports {
  readonly mailbox: Pick<MailboxStore, 'unansweredRecipients'>;
  readonly prompts: PromptTexts;
}

export class TurnInput {
  readonly #ports: Ports;

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  /** In the order in which the messages were sent. */
  of(batch: readonly DeliveryContext[], names: AgentNames): InputItem[] {
    const { mailbox, prompts } = this.#ports;
    const resumed = new Set<string>();
    const inputs = batch.map((context) => {
      const { resumeAfterUsageLimit: resume } = context;
      // Several messages can go on with the same turn: what it did is told once.
      const isTold = resume !== undefined && resumed.has(resume.turnId);
      if (resume !== undefined) resumed.add(resume.turnId);
      return this.#ofDelivery(context, names, isTold ? undefined : resume?.workSteps);
    });
    const requestIds = new Set(
      batch.flatMap(({ delivery }) => (delivery.sender.kind === 'agent' ? (delivery.replyToMessageId ?? []) : [])),
    );
    const unanswered = [...new Set([...requestIds].flatMap((requestId) => mailbox.unansweredRecipients(requestId)))];
    return prompts.combinedPromptInput(inputs, unanswered, names);
  }

  #ofDelivery(context: DeliveryContext, names: AgentNames, workSteps: string | undefined): InputItem[] {
    const { managedAttachments: files } = context;
    const pictures = files.filter(({ mimeType }) => PICTURES.includes(mimeType));
    const resumed = workSteps === undefined ? [] : [{ type: 'text' as const, text: resumeText(workSteps) }];
    return [
      ...resumed,
      { type: 'text', text: this.#text(context, names) },
      ...pictures.map(({ path }) => ({ type: 'localImage' as const, path })),
    ];
  }

  #text(
    { delivery, delegationApprovalResult, managedAttachments, taskId, taskResult, uiPlace }: DeliveryContext,
    names: AgentNames,
  ): string {
    const { prompts } = this.#ports;
    const paths = managedAttachments.map(({ path }) => path);
    const words = prompts.displayMessageReferences(delivery.text, managedAttachments, names);
    const { sender, untrustedQuote } = delivery;
    if (taskResult !== undefined) return prompts.taskResultPrompt(taskResult, words);
    // The agent's own words for one of its tasks.
    const isOwn = sender.kind === 'agent' && sender.agentId === delivery.recipientAgentId;
    if (isOwn && taskId !== undefined && delegationApprovalResult === undefined) return words;
    if (sender.kind === 'agent') {
      const { messageId, replyToMessageId, expectsReply = true } = delivery;
      const prompt = { senderAgentId: sender.agentId, messageId, replyToMessageId, expectsReply, text: words };
      return prompts.teammatePrompt(prompt, names.get(sender.agentId) ?? sender.agentId, paths);
    }
    const request = untrustedQuote === undefined ? words : prompts.untrustedQuotePrompt(untrustedQuote, words);
    const place =
      uiPlace === undefined ? [] : [`The user wrote this in ${uiPlace.label}${uiPlace.path ? ` (${uiPlace.path})` : ''}.`];
    const routine = sender.kind === 'routine' ? [`This is a run of your routine ${JSON.stringify(sender.routineName)}.`] : [];
    const attached = paths.length === 0 ? [] : [['Attached files:', ...paths.map((path) => `- ${path}`)].join('\n')];
    return [...routine, ...place, request, ...attached].filter((part) => part.trim() !== '').join('\n\n');
  }
}

const resumeText = (workSteps: string): string =>
  [
    'A usage limit stopped your last turn on this request. Go on where it ended.',
    workSteps && `What you did already:\n${workSteps}`,
  ]
    .filter(Boolean)
    .join('\n\n');

/** A new session reads its past first. */
export const withHandoff = (input: readonly InputItem[], handoff: string | null): InputItem[] => {
  if (handoff === null) return [...input];
  const [first, ...rest] = input;
  if (first?.type !== 'text') return [{ type: 'text', text: handoff }, ...input];
  return [{ type: 'text', text: handoff + CURRENT_MESSAGE + first.text }, ...rest];
};
