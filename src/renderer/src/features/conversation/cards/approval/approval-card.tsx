import { Show } from 'solid-js';
import { type ApprovalCardProps, CommandApprovalCard } from './command-approval-card.tsx';
import { mediaCostView } from './media-cost.ts';
import { MediaCostCard } from './media-cost-card.tsx';

interface Props extends ApprovalCardProps {
  /** Adds the agent to those who may spend below the daily limit; answers whether it was. */
  readonly onDontAskMediaBelowThreshold?: ((agentId: string) => Promise<boolean>) | undefined;
}

/** Something that an agent may do only when the person allows it. */
export const ApprovalCard = (props: Props) => {
  const dontAsk = () => {
    const add = props.onDontAskMediaBelowThreshold;
    return add && (async () => (await add(props.approval.agentId)) && (await props.onApprove()));
  };
  return (
    <Show when={props.approval.mediaCost} keyed fallback={<CommandApprovalCard {...props} />}>
      {(cost) => (
        <MediaCostCard
          cost={mediaCostView(cost)}
          agentName={props.agentName}
          onAllow={props.onApprove}
          onSkip={props.onReject}
          onDontAskBelowThreshold={dontAsk()}
          ref={props.ref}
        />
      )}
    </Show>
  );
};
