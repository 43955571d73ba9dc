import { Button } from '@tevu/ui/button.tsx';
import './part-notice.css';

interface PartNoticeProps {
  /** The part of the window, such as "sidebar". */
  readonly zone?: string;
  /** For a large part, in whose middle it stands. */
  readonly centered?: boolean | undefined;
  readonly text: string;
  readonly action: string;
  readonly busy?: boolean;
  readonly onAction: () => void;
}

/** Stands where a part of the window is missing, and offers to try again. */
export const PartNotice = (props: PartNoticeProps) => (
  <div class="part-notice" data-zone={props.zone} data-centered={props.centered ? '' : undefined}>
    <p>{props.text}</p>
    <Button variant="secondary" size="sm" disabled={props.busy} onClick={() => props.onAction()}>
      {props.action}
    </Button>
  </div>
);
