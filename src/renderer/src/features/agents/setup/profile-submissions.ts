import type { AgentProfileDraft, SaveAgentProfile } from '@tevu/contracts/agent-profiles';
import type { RuntimeChoice } from '../agent-profile-draft.ts';

/**
 * What was sent to be saved while one agent is being made. The same profile goes out under the same id again, so that a lost answer
 * never makes a second agent. Another model is another agent only if the person chose it.
 */
export const createProfileSubmissions = () => {
  const sent: SaveAgentProfile[] = [];
  return (draft: AgentProfileDraft, runtime: RuntimeChoice | null, isChosen: boolean): SaveAgentProfile => {
    const isSameProfile = (submission: SaveAgentProfile) => JSON.stringify(submission.draft) === JSON.stringify(draft);
    const isSameRuntime = ({ provider, model, reasoningEffort }: SaveAgentProfile) =>
      provider === runtime?.provider && model === runtime?.model && reasoningEffort === runtime?.reasoningEffort;
    const earlier = sent.find((submission) => isSameProfile(submission) && (!isChosen || isSameRuntime(submission)));
    if (earlier) return earlier;
    const submission = { operationId: crypto.randomUUID(), draft, ...runtime };
    sent.push(submission);
    return submission;
  };
};
