import { type UiBlockResponse, type UiBlockState, validateUiBlockResponse } from '@tevu/contracts/ui-block-state';
import type { UiBlockSpec } from '@tevu/contracts/ui-blocks';

export interface UiBlockProps<Spec extends UiBlockSpec = UiBlockSpec> {
  readonly spec: Spec;
  readonly state: UiBlockState;
  readonly onRespond: (response: UiBlockResponse) => void;
  /** The person may not answer here. */
  readonly disabled?: boolean | undefined;
  /** An answer is on its way. */
  readonly busy?: boolean | undefined;
  /** What went wrong with the last answer. */
  readonly error?: string | undefined;
  readonly onSkip?: (() => void) | undefined;
  readonly ref?: ((card: HTMLElement) => void) | undefined;
}

/** Answered, expired or closed: nothing in it changes any more. */
export const isFrozen = ({ state }: UiBlockProps): boolean => state.status !== 'pending';
export const isLocked = (props: UiBlockProps): boolean => isFrozen(props) || props.disabled === true || props.busy === true;

/** Answers whether the response fits the card; only then it is sent. */
export const sendUiBlockResponse = (
  spec: UiBlockSpec,
  response: UiBlockResponse,
  onRespond: (response: UiBlockResponse) => void,
): boolean => {
  const valid = validateUiBlockResponse(spec, response);
  if (valid) onRespond(valid);
  return valid !== null;
};
