import { ShownPath } from '@tevu/ui/features/message-text/files/shown-path.tsx';
import { Show } from 'solid-js';
import { unturned, visibleCommand } from './approval-reason.ts';
import { WholeText, type WholeTextProps } from './whole-text.tsx';

interface ApprovalCommandProps extends Pick<WholeTextProps, 'onHiddenChange'> {
  readonly command: string;
  readonly cwd?: string | null | undefined;
}

/** What would run, and where. */
export const ApprovalCommand = (props: ApprovalCommandProps) => (
  <div class="approval-block approval-command">
    <Show when={props.cwd}>
      <div class="approval-block-head">
        <ShownPath path={unturned(props.cwd ?? '')} />
      </div>
    </Show>
    <WholeText text={visibleCommand(props.command)} onHiddenChange={props.onHiddenChange} />
  </div>
);
